/*
 * Runs the offline layer for a person's own sections on a mounted screen with a test server, from
 * preloaded copy to queued write and receipt. Most tests start from openDevice, switch the network
 * off and on, and hold or replace single replies to force an order of events. The rest of the
 * checks call ownValue and acknowledged directly with altered data.
 */
import { expect, test, vi } from "vitest";
import { QUEUED_PHOTO_BYTES } from "../../../lib/domain/own-writes";
import { asRecord } from "../../../lib/parse";
import { seededPicture } from "../../../server/galleries/seed/pictures";
import { mountScreen } from "../../../tests/support/mount-screen";
import { fillDevice } from "../resources/resources.fixture";
import { acknowledged } from "./delivery";
import { ownValue } from "./values";

const LIST = { method: "GET", path: "/api/my/galleries" };
const file = new Blob([seededPicture(0).content], { type: "image/png" });

async function openDevice() {
  const mounted = await mountScreen("offline.own", "photographer");
  const pwa = globalThis.TarkelPWA;
  if (!pwa) throw new Error("The page has no offline layer");
  await pwa.rememberActor();
  // The preload runs on its own, so the tests wait here until a galleries copy is stored; a null
  // keeps the wait going.
  const { value } = await vi.waitUntil(() => pwa.savedOwn("galleries"), { interval: 5, timeout: 20_000 });
  return { ...mounted, pwa, value, galleryId: value.galleries[0]?.id ?? "" };
}

test("the preloaded copy answers without a network for 24 hours, and then neither answers nor takes writes", async () => {
  const { pwa, setOnline, value } = await openDevice();
  setOnline(false);
  expect(await (await pwa.readOwn("galleries")).json()).toEqual({ ...value, offlineSavedAt: expect.any(Number) });
  // One second past 24 hours, as 24 hours are 86,400,000 ms. Without a valid copy the read falls
  // through to its network error, and the write is refused for want of a snapshot.
  vi.setSystemTime(Date.now() + 86_401_000);
  await expect(pwa.readOwn("galleries")).rejects.toThrow("Нет связи");
  await expect(pwa.enqueueOwn("gallery-create", { title: "Поздно" })).rejects.toThrow("24 часа");
});

test("a reply that is unsound or a saved copy grants nothing, and a foreign lease is not kept", async () => {
  const { value } = await openDevice();
  const [row] = value.galleries;
  // Changes one thing at a time in a value known to be good, so that a null comes from that
  // change.
  const keptOf = (galleries: object[], more = {}) => ownValue("galleries", { ...value, galleries, ...more });
  expect([
    keptOf(Array(501).fill(row)),
    keptOf([{ ...row, id: "07" }]),
    keptOf([{ ...row, title: "я".repeat(201) }]),
    keptOf([], { offlineSavedAt: 1 }),
  ]).toEqual([null, null, null, null]);
  const foreign = { ...row, _offlineOperations: { ...row?._offlineOperations, city: "aksai" } };
  // Shows that the row had its state to begin with; otherwise the next check would pass for a row
  // that never had any. The foreign lease costs the row its offline state but not its place in the
  // list.
  expect(row).toHaveProperty("offlineState");
  expect(keptOf([foreign])?.galleries[0]).not.toHaveProperty("offlineState");
});

test("an overtaken read stores nothing, a reply without the capability drops the copy, another's pauses the device", async () => {
  const { pwa, server, value } = await openDevice();
  // The first read is held after it has taken its number, and the second takes a higher one. The
  // second reply has no capability, so it empties the copy; when the first is let go, its number
  // no longer matches and it must not bring the copy back.
  const held = server.switches.holdReply({ ...LIST, times: 1 });
  const overtaken = pwa.readOwn("galleries");
  await held.hit;
  server.switches.refuse({ ...LIST, times: 1 }, 200, { ok: true, galleries: [] });
  await pwa.readOwn("galleries");
  held.off();
  await expect(overtaken).rejects.toThrow("Раздел обновляется");
  expect(await pwa.savedOwn("galleries")).toBeNull();

  // The capability is there but names another employee, which is treated as a changed session and
  // not as a missing grant.
  server.switches.refuse(LIST, 200, { ...value, offlineGallery: { ...value.offlineGallery, employeeId: "1" } });
  await expect(pwa.readOwn("galleries")).rejects.toThrow("Аккаунт или город изменился");
  expect(pwa.OFFLINE.paused).toBe(true);
});

test("only a small picture for a known gallery is queued, and one key is one write", async () => {
  const { pwa, setOnline, galleryId } = await openDevice();
  setOnline(false);
  // Zero bytes will do, since the queue looks at type and size and not at the picture itself.
  const sized = (bytes: number) => new Blob([new Uint8Array(bytes)], { type: "image/jpeg" });
  const queue = (fields: object) =>
    pwa.enqueueOwn("gallery-photo", { galleryId, file, clientKey: "one-photo", ...fields });
  await expect(queue({ galleryId: "local-nobody-knows" })).rejects.toThrow("Исходная галерея не подтверждена");
  await expect(queue({ file: sized(QUEUED_PHOTO_BYTES + 1) })).rejects.toThrow("до 1,8 МБ");
  const first = await queue({ file: sized(QUEUED_PHOTO_BYTES) });
  // The same key with the same content gives back the first entry. The next line sends another
  // file under that key, which is refused.
  expect((await queue({ file: sized(QUEUED_PHOTO_BYTES) })).id).toBe(first.id);
  await expect(queue({})).rejects.toThrow("с другими данными");
});

test("a receipt counts only when every member of it fits, and the name of a waiting gallery stays good", async () => {
  const { pwa, setOnline } = await openDevice();
  const replies: Record<string, unknown>[] = [];
  const heard = new AbortController();
  // The controller itself serves as the options object, because addEventListener reads its signal
  // member. Aborting it later removes the listener.
  addEventListener("tarkel:offline-actions-confirmed", ({ detail }) => replies.push(detail.receipt), heard);
  setOnline(false);
  await pwa.enqueueOwn("gallery-create", { title: "Свадьба", clientKey: "a-wedding" });
  setOnline(true);
  // Waits for the receipt and also until the confirmation row is gone, which a later stored read
  // removes. From then on the local name can be resolved through the listed gallery's clientKey
  // alone.
  await vi.waitUntil(async () => replies[0] && !(await pwa.ownRows()).confirmed.length, {
    interval: 5,
    timeout: 20_000,
  });
  const entry = await pwa.enqueueOwn("gallery-photo", { galleryId: "local-a-wedding", file });
  const reply = await vi.waitUntil(() => replies[1], { interval: 5, timeout: 20_000 });
  heard.abort();

  const receipt = asRecord(reply.offlineReceipt);
  // Spoils one member at a time and passes its name as the message, so a failure tells which
  // member went unchecked.
  for (const member of Object.keys(receipt)) {
    expect(await acknowledged(entry, { ...reply, offlineReceipt: { ...receipt, [member]: "x" } }), member).toBe(false);
  }
});

test("a photo whose new gallery was deleted elsewhere fails where it can be seen", async () => {
  const { pwa, server, setOnline } = await openDevice();
  setOnline(false);
  await pwa.enqueueOwn("gallery-create", { title: "Свадьба", clientKey: "a-wedding" });
  await pwa.enqueueOwn("gallery-photo", { galleryId: "local-a-wedding", file });
  // Lets the creation through and stops the photo's request, which leaves time to delete the new
  // gallery in between.
  const held = server.switches.hold({ path: /\/photos$/ });
  setOnline(true);
  await held.hit;
  const made = (await pwa.ownGalleries()).find(({ title }) => title === "Свадьба");
  await server.api("photographer").send("DELETE", `/api/my/galleries/${made?.id}`, {});
  held.off();
  await expect.poll(pwa.queuedEntries).toMatchObject([{ status: "failed", lastError: "Галерея не найдена" }]);
  await pwa.readOwn("galleries");
  // After a fresh read the deleted gallery must not return from the confirmation of its creation.
  expect(await pwa.ownGalleries()).toHaveLength(4);
});

test("a photo that waits is sent although a check beside it was taken back", async () => {
  const { pwa, setOnline, galleryId } = await openDevice();
  setOnline(false);
  await pwa.enqueueOwn("gallery-photo", { galleryId, file });
  const { employee_id: employee, city, id } = pwa.actingProfile() ?? {};
  const author = { expected_actor: `emp:${employee}`, expected_employee_id: employee, expected_uid: id };
  const made = { amount: 1500, client_key: "check-0001", source_event_at: new Date().toISOString() };
  const check = await pwa.queueWrite("/api/my/check", { ...made, ...author, expected_city: city });
  // Takes back a write that was still waiting. The queue must then empty by sending the photo, not
  // stall on the removed entry.
  expect(await pwa.discardRejected(check)).toBe(true);
  setOnline(true);
  await expect.poll(pwa.queuedEntries).toEqual([]);
});

test.each([
  ["no room at all", () => false],
  ["no room for a list", (row: object) => !("value" in row)],
])("with %s a phone goes by the server, and by its older copy only where there is no network", async (_, hasRoom) => {
  const { pwa, setOnline, value } = await openDevice();
  fillDevice(hasRoom);
  expect(await (await pwa.readOwn("galleries")).json()).toHaveProperty("galleries");
  // With a network the older copy is withheld, since the server has answered since; offline, the
  // same copy is used again below.
  expect(await pwa.savedOwn("galleries")).toBeNull();
  setOnline(false);
  expect(await (await pwa.readOwn("galleries")).json()).toMatchObject(value);
  expect(await pwa.ownGalleries()).toHaveLength(value.galleries.length);
});
