/*
 * Runs the gallery routes against a server started in-process, mostly through requests as the
 * client, the photographer and other staff. Each test that needs a server calls open, which starts
 * one and picks seeded galleries by their position, so counts and deletions in one test do not
 * reach another. The tests follow a gallery through its link, uploads, rights, a move between
 * cities and its extensions. The last one needs no server and checks picture sizes from short
 * headers.
 */
import { unzipSync } from "fflate";
import { expect, test } from "vitest";
import type { GalleryListReply } from "../../contracts/galleries";
import type { RosterEmployee } from "../../contracts/team";
import { toBase64 } from "../ground/bytes";
import { startInProcess, TEST_DATE } from "../in-process";
import { dayOf } from "../workday/days";
import { pictureSize } from "./picture-size";
import { seededPicture } from "./seed/pictures";
import { galleriesOf } from "./store";

/**
 * The data URL claims PNG whatever the content is, which lets a test send something else under
 * that name.
 */
const photoOf = (content: Uint8Array, filename = "a.png") => ({
  filename,
  dataUrl: `data:image/png;base64,${toBase64(content)}`,
});

function open() {
  const server = startInProcess();
  // Positions in the seed carry the meaning here, and the second gallery is skipped. The check
  // below stops a shorter seed with a clear message.
  const [expired, , reviewed, fresh] = server.world.cities.flatMap(galleriesOf);
  if (!expired || !reviewed || !fresh) throw new Error("The seed has changed");
  // Goes to the server without signing in, as somebody who holds only the link.
  const asClient = (path: string, method = "GET") =>
    server.fetch(new Request(`http://localhost${path}`, { method }), { address: "127.0.0.1" });
  return { server, expired, reviewed, fresh, asClient, own: server.api("photographer") };
}

test("the client's link counts views and downloads, and is gone once expired or deleted", async () => {
  const { server, expired, fresh, asClient, own } = open();
  const photoPath = ({ token, photos }: typeof fresh) => `/api/g/${token}/photo/${photos[0]?.file.id}`;
  const statuses = (gallery: typeof fresh) =>
    Promise.all(
      [`/g/${gallery.token}`, photoPath(gallery), `/api/g/${gallery.token}/photos.zip`].map(
        async (path) => (await asClient(path)).status,
      ),
    );
  // These three requests make one view and one download: the photo is fetched without the download
  // parameter and so is not counted.
  expect(await statuses(fresh)).toEqual([200, 200, 200]);
  // This HEAD must leave viewCount at the 1 expected below.
  await asClient(`/g/${fresh.token}`, "HEAD");
  const { galleries } = (await own.get<GalleryListReply>("/api/my/galleries")).body;
  expect(galleries[0]).toMatchObject({ viewCount: 1, downloadCount: 1 });

  expect(await statuses(expired)).toEqual([404, 404, 404]);
  // After expiry the photo opens for the gallery's photographer and for a manager who sees the
  // city. The other two accounts get the same 404 as a client.
  const reviewers = ["photographer", "manager", "photographer2", "regional2"].map((login) =>
    server.connect(login)(photoPath(expired)),
  );
  expect((await Promise.all(reviewers)).map(({ status }) => status)).toEqual([200, 200, 404, 404]);
  await own.send("DELETE", `/api/my/galleries/${fresh.id}`, {});
  // Deletion takes the record away, so the token no longer leads anywhere and even the photo is
  // gone.
  expect(await statuses(fresh)).toEqual([404, 404, 404]);
});

test("only pictures are taken, each once, and their names cannot leave the archive", async () => {
  const { fresh, asClient, own } = open();
  const upload = (...photos: object[]) => own.post(`/api/my/galleries/${fresh.id}/photos`, { photos });
  // The first picture is already in the gallery. The second is new and its name tries to climb out
  // of a folder.
  const [held, added] = [photoOf(seededPicture(0).content), photoOf(seededPicture(2).content, "../../x.png")];
  // The second file is SVG text under a PNG data URL. Its refusal takes the good picture with it,
  // which is why the next upload still counts that picture as new.
  expect((await upload(added, photoOf(new TextEncoder().encode("<svg onload='alert(1)'/>")))).status).toBe(422);
  // Three files are sent, but one is held and one is a repeat, so 3 photos become 4.
  expect((await upload(held, added, added)).body).toMatchObject({ added: 1, photoCount: 4 });
  const archive = await (await asClient(`/api/g/${fresh.token}/photos.zip`)).arrayBuffer();
  // The new photo is the fourth, hence 004. The leading dots and both slashes come out as
  // underscores, so no path is left in the name.
  expect(Object.keys(unzipSync(new Uint8Array(archive))).at(-1)).toBe("004-__.._x.png");
});

test("a colleague finds nothing of a gallery, and a manager only reads it", async () => {
  const { server, reviewed } = open();
  const path = `/api/my/galleries/${reviewed.id}`;
  // Names the photographer whose cabinet is to be opened.
  const as = `?as=${reviewed.employeeId}`;
  // Without `as`, a colleague's gallery is missing and gives 404; naming the colleague outright is
  // forbidden and gives 403. The manager's rows show that the cabinet opens for reading while an
  // extension in it is refused.
  const requests = [
    ["photographer2", "GET", `${path}/review`, 404],
    ["photographer2", "GET", `${path}/selected.zip`, 404],
    ["photographer2", "DELETE", path, 404],
    ["photographer2", "GET", `${path}/review${as}`, 403],
    ["regional2", "GET", `${path}/selected.csv`, 403],
    ["manager", "POST", `${path}/extend${as}`, 403],
    ["manager", "GET", `${path}/review${as}`, 200],
    ["manager", "GET", `${path}/selected.zip`, 200],
  ] as const;
  for (const [login, method, url, status] of requests) {
    expect((await server.connect(login)(url, { method })).status, `${login} ${url}`).toBe(status);
  }
  // Only the selected photos are listed. The file starts with a byte order mark, but reading the
  // response as text drops it, so it is absent from the expected string.
  expect(await (await server.connect("photographer")(`${path}/selected.csv`)).text()).toBe(
    "Файл\r\nIMG_4210.png\r\nIMG_4211.png\r\n",
  );
});

test.each(["primorsk", "aksai"])(
  "whoever moves to %s keeps the galleries that their clients have links to",
  async (city) => {
    const { server, fresh, own } = open();
    const owner = server.api("owner");
    const listed = async () =>
      (await own.get<GalleryListReply>("/api/my/galleries")).body.galleries.map(({ id }) => id);
    const before = await listed();
    // unreachable throws, so a seed without this city fails here and the lines below have a
    // definite value.
    const home = server.world.cities.find(({ code }) => code === "severogorsk") ?? expect.unreachable();
    // Who is still at work keeps the old city until the shift's end.
    for (const { fields } of dayOf(home, TEST_DATE).shifts) fields.end_time ||= fields.start_time;
    const { employees } = (await owner.get<{ employees: RosterEmployee[] }>("/api/employees?city=severogorsk")).body;
    const card = employees.find(({ id }) => id === fresh.employeeId);
    // The whole card is sent back with only the city replaced, so the move changes nothing else
    // about the employee.
    expect((await owner.post("/api/employees", { ...card, city })).status).toBe(200);
    // Both the ids and their order have to survive the move.
    expect(await listed()).toEqual(before);
    // No sum in roubles is shown as one in tenge.
    const { galleries } = (await own.get<GalleryListReply>("/api/my/galleries")).body;
    expect(galleries.some(({ amount }) => amount)).toBe(city === "primorsk");
    const photos = [photoOf(seededPicture(2).content)];
    // Adding and deleting after the move show that the old galleries can still be changed, not
    // merely listed.
    expect((await own.post(`/api/my/galleries/${fresh.id}/photos`, { photos })).body).toMatchObject({ added: 1 });
    expect((await own.send("DELETE", `/api/my/galleries/${fresh.id}`, {})).status).toBe(200);
    expect(await listed()).toEqual(before.filter((id) => id !== fresh.id));
  },
);

test("a gallery is extended three times at most", async () => {
  const { fresh, own } = open();
  const statuses: number[] = [];
  // One request at a time, because the answer to each depends on the extensions before it.
  for (let time = 0; time < 4; time++) statuses.push((await own.post(`/api/my/galleries/${fresh.id}/extend`)).status);
  expect(statuses).toEqual([200, 200, 200, 422]);
});

// The first three samples have to give 321 by 123. The last has to give 0 by 0, so a header with
// no size to be found yields zeros instead of an exception.
test.each([
  ["image/gif", "47494638396141017b00", [321, 123]],
  ["image/webp", `${"00".repeat(12)}56503858${"00".repeat(8)}4001007a0000`, [321, 123]],
  ["image/jpeg", "ffd8ffc400040000ffc0001108007b0141", [321, 123]],
  ["image/jpeg", "ffd8ffe0ffff", [0, 0]],
])("the size of an %s is read from its header (%#)", (type, header, [width, height]) => {
  // Takes the hex text two digits at a time, so "47" becomes the byte 71. The empty list covers
  // match returning null when there is no pair.
  const content = Uint8Array.from(header.match(/../g) ?? [], (byte) => Number.parseInt(byte, 16));
  expect(pictureSize({ type, content })).toEqual({ width, height });
});
