/*
 * Runs the inventory, gallery and lesson file stores against a fixture device whose server files,
 * network, clock and account the tests change. The helpers start a device, put files on its server
 * and return a store with valid descriptors or manifests. Most tests then save while online, alter
 * one condition and check both the refusal and what is left on the device. The order of steps
 * matters, since later expectations count revocations and rely on copies saved earlier in the same
 * test.
 */
import { expect, test, vi } from "vitest";
import { sha256Hex } from "../../../lib/canonical-json";
import { globals } from "../../../lib/globals";
import { asRecord, asRecords } from "../../../lib/parse";
import { HOME } from "../../../server/testing/resources-domain";
import { setHoursAhead } from "../../../tests/support/wrong-clock";
import { fillDevice, present, pwa, spoilSaved, startDevice } from "../resources/resources.fixture";

/**
 * Six bytes long, which is the size the descriptors and save results below carry.
 */
const PDF = { text: "%PDF-1", mime: "application/pdf" };
const ITEM_FILES = "/api/inventory/5/files";

const operations = () => present(globalThis.TarkelOfflineOperations);

async function readOwner(path: string) {
  const reply = await (await operations().read(path)).json();
  // Waits until the reply is stored, because the file stores are checked against the saved read.
  await operations().whenReadSaved(path);
  return reply;
}

async function withItemFiles(count: number, hoursAhead = 0) {
  const device = await startDevice();
  // The clock is shifted before the first read, so everything the test stores is dated by the
  // wrong clock.
  if (hoursAhead) setHoursAhead(device, hoursAhead);
  device.files.push(...Array.from({ length: count }, (_, index) => ({ id: `f${index}`, ...PDF })));
  const listed = asRecords((await readOwner(ITEM_FILES)).binaryFiles);
  return { ...device, listed, first: present(listed[0]), store: present(await globals.inventoryOfflineFiles()) };
}

test.each([0, 30])(
  "%i hours ahead, an item's file opens offline, one at a time, until its read stops listing it",
  async (hours) => {
    const { store, first, setOnline, files } = await withItemFiles(1, hours);
    await expect(store.open(first)).rejects.toThrow("не сохранена");
    expect([await store.has(first), await store.save(first), await store.has(first)]).toEqual([
      false,
      { saved: true, bytes: 6 },
      true,
    ]);
    setOnline(false);
    await expect(store.save(first)).rejects.toThrow("Сервер не подтвердил исходную версию");
    const [closed, dropped] = [vi.fn(), vi.fn()];
    present(await store.open(first)).onRevoke(closed);
    present(await store.open(first)).onRevoke(dropped);
    setOnline(true);
    await readOwner(ITEM_FILES);
    // Opening the file a second time revoked the first handle. Reading the list again while it
    // still names the file leaves the second one open.
    expect([closed.mock.calls.length, dropped.mock.calls.length, await store.list()]).toEqual([1, 0, [first]]);
    // The server now lists no files, so the next read must close the open copy and hide the saved
    // one.
    files.length = 0;
    await readOwner(ITEM_FILES);
    expect([dropped.mock.calls.length, await store.get(first), await store.list()]).toEqual([1, null, []]);
  },
);

test("every failed save keeps the earlier copy, and a damaged one is not shown", async () => {
  const { store, first, files, switches } = await withItemFiles(1);
  const file = present(files[0]);
  await store.save(first);
  // Also six bytes, so the size matches and only the hash can tell the difference.
  file.served = "%PDF-2";
  await expect(store.save(first)).rejects.toThrow("Сохранённая версия файла повреждена");
  // Fifteen bytes against the announced six, so reading is cut off by size before any hash is
  // compared.
  file.served = "%PDF-1 and more";
  await expect(store.save(first)).rejects.toThrow("Размер файла или аккаунт изменился");
  switches.garble({ path: /files\/f0/, times: 1 });
  await expect(store.save(first)).rejects.toThrow("Файл недоступен или изменился");
  file.served = file.text;
  const makeRoom = fillDevice();
  await expect(store.save(first)).rejects.toThrow("Память устройства заполнена");
  makeRoom();
  // After four failed saves of different kinds, the copy from the first save must still be
  // readable.
  expect(await (await store.get(first))?.text()).toBe(PDF.text);
  await spoilSaved("inventory-binary|", new Blob(["%PDF-2"], { type: PDF.mime }));
  await expect(store.get(first)).rejects.toThrow("повреждена");

  // Changing text as well as served alters what the server lists. The old descriptor is therefore
  // refused first, while a freshly read one matches in size and hash and fails only on its
  // content.
  file.served = file.text = "<html>";
  await expect(store.save(first)).rejects.toThrow("Сервер не подтвердил исходную версию");
  await expect(store.save((await readOwner(ITEM_FILES)).binaryFiles[0])).rejects.toThrow(
    "не соответствует его формату",
  );
});

test("sixteen copies fit, another account gets none, and forgetting the identity erases them", async () => {
  const { store, listed, first, signIn } = await withItemFiles(17);
  for (const each of listed.slice(0, 16)) await store.save(each);
  // The seventeenth row would exceed the limit on the number of files.
  await expect(store.save(listed[16])).rejects.toThrow("Недостаточно места");
  // Saving a file again at the limit works, because shelve leaves the row's own earlier copy out
  // of the count: 15 others and this one make 16.
  await store.save(first);
  await signIn("admin");
  await expect(store.get(first)).rejects.toThrow("Аккаунт или доступ к файлу изменился");
  expect(await store.list()).toEqual([]);
  // Signing in as someone else only hides the copies. After the identity is forgotten, the first
  // account finds nothing either.
  await pwa().forgetActor();
  await signIn("manager");
  await readOwner(ITEM_FILES);
  expect(await store.get(first)).toBeNull();
}, 20_000);

test("a descriptor has one form of its addresses", async () => {
  const { store, first } = await withItemFiles(1);
  const readPath = `/api/inventory-audit/files?city=${HOME}&month=2026-03`;
  const audit = { kind: "audit-photo", mime: "image/heic", month: "2026-03", auditId: 1, lineId: 2, readPath };
  const photo = { ...first, ...audit, url: "/api/inventory-audit/files/f0" };
  expect(store.descriptor(photo)).toEqual(photo);
  // Each case spoils a valid descriptor in one respect and names part of the expected refusal.
  const cases: [object, string][] = [
    [{ ...first, url: "/api/export/backup" }, "исходная позиция"],
    [{ ...first, kind: "model-photo", url: "/api/inventory/model-files/f0" }, "Исходный файл или доступ"],
    [{ ...first, actor: { ...asRecord(first.actor), role: "employee" } }, "Исходный файл или доступ"],
    [{ ...first, bytes: 20 * 2 ** 20 + 1 }, "Исходный файл или доступ"],
    [{ ...photo, month: "2026-13" }, "месяц и исходная ревизия"],
    [{ ...photo, auditId: null }, "месяц и исходная ревизия"],
  ];
  for (const [value, text] of cases) expect(() => store.descriptor(value)).toThrow(text);
});

test("a photographer's gallery photos stay open side by side, until a pause", async () => {
  const { files, setOnline } = await startDevice("photographer");
  files.push(...["p1", "p2", "p3"].map((id) => ({ id, text: `GIF89a${id}`, mime: "image/gif" })));
  const readPath = "/api/my/galleries/3/review";
  const review = await readOwner(readPath);
  const context = { capability: review.offlineOperations, readPath };
  // The third photo is never saved, so that resolving it offline can be shown to give null.
  const [one, two, unsaved] = [0, 1, 2].map((index) => review.photos[index].offlineMedia);
  const gallery = present(await globals.galleryOfflineMedia());
  await Promise.all([gallery.save(one, context), gallery.save(two, context)]);
  // A descriptor whose photo id was swapped no longer matches the review it came from.
  await expect(gallery.save({ ...one, photoId: "p2" }, context)).rejects.toThrow("Версия фотографии не подтверждена");
  setOnline(false);
  expect(await gallery.resolve(unsaved, context)).toBeNull();
  const revoked = vi.fn();
  for (const media of [one, two]) present(await gallery.resolve(media, context)).onRevoke(revoked);
  // Opening the second photo did not revoke the first, unlike in the other two stores, and gallery
  // copies do not appear in the inventory list.
  expect([revoked.mock.calls.length, await globalThis.TarkelInventoryOfflineFiles?.list()]).toEqual([0, []]);
  pwa().pauseAccess();
  // Checked without waiting: the pause revokes both copies synchronously, not at the next timer
  // tick.
  expect(revoked).toHaveBeenCalledTimes(2);
});

async function withLesson(lessonId: string) {
  const device = await startDevice("photographer");
  device.files.push({ id: "rules", ...PDF });
  const sha256 = await sha256Hex(new TextEncoder().encode(PDF.text));
  const file = { key: "0:url", index: 0, part: "url", url: "/assets/lessons/rules", title: "Правила" };
  const entry = { ...file, mime: PDF.mime, bytes: 6, sha256, version: sha256 };
  // The lease lasts one hour, longer than the minute by which the next test moves the clock.
  const grant = { actor: operations().actor(), city: HOME, expiresAt: Date.now() + 3_600_000 };
  const lesson = { protocol: 1, lessonId, lessonVersion: "1".repeat(64), ...grant, files: [entry] };
  return { ...device, entry, lesson, store: present(await globals.academyMediaOffline()) };
}

test("a lesson's file is served offline until its lease or the lesson's version ends", async () => {
  const { store, lesson, files, setOnline } = await withLesson("light");
  await store.save(lesson, "0:url");
  present(files[0]).served = "%PDF-2";
  await expect(store.save(lesson, "0:url")).rejects.toThrow("Размер или версия файла изменились");
  setOnline(false);
  expect(await (await store.get(lesson, "0:url"))?.text()).toBe(PDF.text);
  const revoked = vi.fn();
  // Only the manifest given to open has the short lease. The stored row keeps its hour, so the
  // same file can be opened again below.
  (await store.open({ ...lesson, expiresAt: Date.now() + 60_000 }, "0:url")).onRevoke(revoked);
  vi.setSystemTime(Date.now() + 60_000);
  // The expired lease is noticed by the half-second timer, so the test has to wait for it.
  await vi.waitFor(() => expect(revoked).toHaveBeenCalledTimes(1));

  (await store.open(lesson, "0:url")).onRevoke(revoked);
  const renewed = { ...lesson, lessonVersion: "2".repeat(64) };
  store.observeLesson({ mediaOffline: renewed });
  expect(revoked).toHaveBeenCalledTimes(2);
  // The old version is null because it is outdated, the renewed one because the only stored row
  // carries the old version.
  expect([await store.get(lesson, "0:url"), await store.get(renewed, "0:url")]).toEqual([null, null]);
});

test("a lesson may name only our own assets and public direct files", async () => {
  const { store, lesson, entry } = await withLesson("links");
  const at = (url: string) => ({ ...lesson, files: [{ ...entry, url }] });
  // Paths outside the assets, parent steps written plainly and percent-encoded, an encoded
  // backslash, a query and a broken escape.
  for (const url of ["/api/me", "/assets/a/../b", "/assets/a/%2e%2e/b", "/assets/a%5cb", "/assets/a?b", "/assets/%"]) {
    expect(() => store.manifest(at(url)), url).toThrow("Файл не подтверждён сервером.");
  }
  const external = (url: string) => store.externalManifest({ ...at(url), protocol: "external-1" });
  // Private, loopback and local hosts, and an address that carries a login.
  const hosts = ["10.0.0.1", "localhost", "nas.local", "[::1]", "me:pw@example.org"].map(
    (host) => `https://${host}/a.mp4`,
  );
  for (const url of [
    ...hosts,
    "http://example.org/a.mp4",
    "https://example.org/a.mp4#t",
    "https://example.org/a.html",
  ]) {
    expect(() => external(url), url).toThrow("Нужна прямая HTTPS-ссылка");
  }
  // Only the host is lowercased. The path and query keep their case, since a server may tell them
  // apart.
  expect(external("https://Example.org/a.MP4?v=1").files[0]?.url).toBe("https://example.org/a.MP4?v=1");
  expect(() => store.manifest({ ...lesson, files: [entry, entry] })).toThrow("превышают лимит");
  // 24 hours and two minutes ahead, which is longer than a lease may run.
  expect(() => store.manifest({ ...lesson, expiresAt: Date.now() + 86_520_000 })).toThrow("Срок или исходный материал");
  // Of the three only the outside HTTPS address is kept, and a link without a title gets a default
  // one.
  expect(store.externalLinks([{ src: "https://example.org/v" }, { url: "/own" }, { url: "javascript:1" }])).toEqual([
    { url: "https://example.org/v", title: "Внешний материал", type: "link" },
  ]);
});
