/*
 * Tries out the review of galleries through requests to a server started within the test process.
 * Each test calls setUp for a server of its own, picks one gallery as the manager and then acts
 * under one or more logins. Direct requests carry little more than the decision, while queue adds
 * what a device sends along for a command made earlier, with the state it last saw. Outcomes are
 * judged by response codes and by reading again.
 */
import { expect, test } from "vitest";
import type {
  ActiveGalleriesReply,
  GalleriesAnalytics,
  GalleryListReply,
  GalleryReviewReply,
  ManagerGallery,
  ManagerReviewReply,
} from "../../contracts/galleries";
import { startInProcess } from "../in-process";

const MARK = { kind: "rect", x: 0.1, y: 0.2, w: 0.3, h: 0.4, note: "Тень", color: "red" };
/**
 * The blanks around the comment matter: the round trip below would fail if the server trimmed it.
 */
const REVIEW = { rating: 4, comment: " Хорошо ", status: "retouch", selected: true, annotations: [MARK] };

async function setUp() {
  const server = startInProcess();
  const active = async (login: string) =>
    (await server.api(login).get<ActiveGalleriesReply>("/api/galleries/active?limit=200")).body;
  const review = async (id: string) =>
    (await server.api("manager").get<ManagerReviewReply>(`/api/galleries/${id}/review`)).body.gallery;
  const { galleries } = await active("manager");
  // The cast hides a title that is not found; the next line would then throw on gallery.id.
  const gallery = galleries.find(({ title }) => title === "Мария и Олег") as ManagerGallery;
  const [first, second] = (await review(gallery.id)).photos.map(({ id }) => id);
  let commands = 0;
  /** What a device sends that last read the gallery as `seen`. */
  async function queue(login: string, operation: string, path: string, seen: ManagerGallery, body: object) {
    // The actor is read anew for the login at hand, while city and state come from what the device
    // saw, however old that is by now.
    const { offlineOperations } = await active(login);
    // The body is spread last, so a test can add members such as previousClientKey. Keys count up
    // from 1 in each setUp.
    return server
      .api(login)
      .send(operation.endsWith("delete") ? "DELETE" : "POST", `/api/galleries/${seen.id}${path}`, {
        offlineProtocol: 3,
        offlineOperation: `gallery.${operation}`,
        clientKey: `op:command-number-${++commands}`,
        expectedActor: offlineOperations.actor,
        expectedCity: seen.city,
        expectedCurrent: seen.offlineState,
        entityKey: `gallery:${seen.id}`,
        ...body,
      });
  }
  return { server, active, review, gallery, first, second, queue };
}

test("a review comes back exactly as sent, also to the photographer, and the counts follow it", async () => {
  const { server, review, gallery, first } = await setUp();
  const { body } = await server.api("manager").post(`/api/galleries/${gallery.id}/photos/${first}/review`, REVIEW);
  expect(body.photo).toMatchObject(REVIEW);
  // The history must hold exactly this one entry, since toMatchObject compares the length of
  // arrays too. An average of 4 after one rating shows that unrated photos do not pull it down.
  expect(await review(gallery.id)).toMatchObject({
    reviewedCount: 1,
    selectedCount: 1,
    averageRating: 4,
    history: [{ action: "photo.review", photoId: first }],
  });
  const own = await server.api("photographer").get<GalleryReviewReply>(`/api/my/galleries/${gallery.id}/review`);
  expect(own.body.gallery.photos[0]).toMatchObject(REVIEW);
});

test("a photo that was sent back is the photographer's turn until they answer, and then the manager's", async () => {
  const { server, active, gallery, first, second } = await setUp();
  const [manager, photographer] = [server.api("manager"), server.api("photographer")];
  // Gives both sides at once: how many photos wait for the photographer, and the newest answer
  // that waits for the manager.
  const turns = async () => {
    // An answer stamped no earlier than the last decision still counts as open. Without this
    // minute between the steps, a decision could bear the same stamp as the answer and fail to
    // close it.
    server.switches.setClock(server.world.now() + 60_000);
    const own = (await photographer.get<GalleryListReply>("/api/my/galleries")).body.galleries;
    const { galleries } = await active("manager");
    const { sentBackCount } = own.find(({ id }) => id === gallery.id) ?? {};
    return [sentBackCount, galleries.find(({ id }) => id === gallery.id)?.answer?.body];
  };
  const decide = (status: string, selected = REVIEW.selected) =>
    manager.post(`/api/galleries/${gallery.id}/photos/${first}/review`, { ...REVIEW, status, selected });
  const answer = (photo: unknown, body: string, resolved = false) =>
    photographer.post(`/api/my/galleries/${gallery.id}/photos/${photo}/messages`, { body, resolved });
  expect(await turns()).toEqual([0, undefined]);
  await decide("reshoot");
  expect(await turns()).toEqual([1, undefined]);
  await answer(first, "Во сколько?");
  // A question leaves the photo with the photographer, because it was not sent as resolved, yet
  // the manager sees it as an answer.
  expect(await turns()).toEqual([1, "Во сколько?"]);
  await answer(first, "Переснял", true);
  expect(await turns()).toEqual([0, "Переснял"]);
  // The client is to have it, and nothing else was said.
  await decide("reshoot", !REVIEW.selected);
  expect(await turns()).toEqual([0, "Переснял"]);
  // The same decision once more changes no field, so it counts as the manager's word on the
  // answer: the answer closes and the photo goes back to the photographer.
  await decide("reshoot", !REVIEW.selected);
  expect(await turns()).toEqual([1, undefined]);
  await answer(first, "Переснял ещё раз", true);
  expect(await turns()).toEqual([0, "Переснял ещё раз"]);
  // A manager's message has the same effect without any decision, as the last message is then no
  // longer the photographer's.
  await manager.post(`/api/galleries/${gallery.id}/photos/${first}/messages`, { body: "Всё ещё темно" });
  expect(await turns()).toEqual([1, undefined]);
  const setStatus = (status: string) => manager.post(`/api/galleries/${gallery.id}/status`, { status });
  // A finished gallery counts nothing as sent back. The photo keeps its status, so the count is 1
  // again as soon as the gallery is reopened.
  await setStatus("done");
  expect(await turns()).toEqual([0, undefined]);
  await setStatus("changes");
  expect(await turns()).toEqual([1, undefined]);
  await answer(first, "Готово", true);
  await answer(second, "И этот");
  // Deciding on the first photo closes its answer alone; the one on the second stays open and is
  // now the one shown.
  await decide("ready");
  expect(await turns()).toEqual([0, "И этот"]);
});

test("queued decisions of two managers stand side by side; on one photo the later manager is told", async () => {
  const { review, gallery, first, second, queue } = await setUp();
  // Every command here carries the state read in setUp, as if both managers had gone offline at
  // the same moment.
  const decide = (login: string, photo: unknown, body: object) =>
    queue(login, "review", `/photos/${photo}/review`, gallery, { ...REVIEW, ...body });
  expect((await decide("manager", first, { rating: 5 })).status).toBe(200);
  expect((await decide("regional", second, { rating: 2 })).status).toBe(200);
  expect((await decide("regional", first, { rating: 1 })).status).toBe(409);
  const bulk = { photoIds: [first, second], patch: { status: "ready" } };
  // The second photo was decided since as well, and one such photo is enough to refuse the whole
  // batch.
  expect((await queue("regional", "bulk_review", "/photos/bulk", gallery, bulk)).status).toBe(409);
  // Photo decisions have raised the gallery's revision by now, but the status has a mark of its
  // own that nobody has touched.
  expect((await queue("regional", "status", "/status", gallery, { status: "ready" })).status).toBe(200);
  expect((await queue("manager", "status", "/status", gallery, { status: "changes" })).status).toBe(409);
  const message = { body: "Посмотри свет" };
  // Messages add to what is there and overwrite nothing, so the stale state does not stop this
  // one.
  expect((await queue("manager", "message", `/photos/${first}/messages`, gallery, message)).status).toBe(200);
  const { photos, workflowStatus } = await review(gallery.id);
  expect([photos[0]?.rating, photos[1]?.rating, workflowStatus]).toEqual([5, 2, "ready"]);
});

test("one device's chain about one photo is no conflict with itself", async () => {
  const { review, gallery, first, queue } = await setUp();
  const path = `/photos/${first}/review`;
  await queue("manager", "review", path, gallery, REVIEW);
  // The first command has already moved the photo past the revision seen. Naming it as the
  // predecessor keeps the second from being refused on account of the device's own work.
  const next = { ...REVIEW, selected: false, previousClientKey: "op:command-number-1" };
  expect((await queue("manager", "review", path, gallery, next)).status).toBe(200);
  expect((await review(gallery.id)).photos[0]?.selected).toBe(false);
});

test("a deleted photo needs a reason, and leaves the client's page, the cabinet and the figures", async () => {
  const { server, active, gallery, first } = await setUp();
  const analytics = async () =>
    (await server.api("manager").get<GalleriesAnalytics>("/api/galleries/analytics")).body.summary;
  const before = await analytics();
  const remove = (reason: string) =>
    server.api("manager").send("DELETE", `/api/galleries/${gallery.id}/photos/${first}`, { reason });
  // Two letters do not pass as a reason, and the photo must still be there for the next call to
  // delete.
  expect((await remove("ок")).status).toBe(422);
  expect((await remove("Ошибка загрузки")).status).toBe(200);
  const address = `http://localhost/api/g/${gallery.token}/photo/${first}`;
  // Fetched without a login, by the gallery's token, the way a client opens it.
  expect((await server.fetch(new Request(address), { address: "127.0.0.1" })).status).toBe(404);
  const { galleries } = await active("manager");
  // The list and the analytics must agree with each other and with the count before, less the one
  // photo.
  const listed = galleries.reduce((sum, { photoCount }) => sum + photoCount, 0);
  expect([before.photoCount - 1, (await analytics()).photoCount]).toEqual([listed, listed]);
});

test("a manager lists no other city's gallery, and an observer decides nothing", async () => {
  const { server, active, gallery, first } = await setUp();
  expect([...new Set((await active("manager")).galleries.map(({ city }) => city))]).toEqual([gallery.city]);
  // The wider list of the owner shows that the single city above comes from the manager's rights
  // and not from the data.
  expect((await active("owner")).galleries.length).toBeGreaterThan((await active("manager")).galleries.length);
  const path = `/api/galleries/${gallery.id}/photos/${first}/review`;
  expect((await server.api("observer").post(path, REVIEW)).status).toBe(403);
});
