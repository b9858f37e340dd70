/*
 * Runs the cabinet against an in-process server and checks that galleries and photos arrive
 * exactly once, whatever happens to the network, the storage or the page in between. Most tests
 * open the page, arm a switch on the server or replace IndexedDB's put, act through the fixture,
 * and then compare the cards with what the server has stored. Opening the galleries again with the
 * same server stands for a reload. The seeded photographer has four galleries, and the one named
 * by FRESH starts with three photos, which is where the expected counts come from.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { globals } from "../../../lib/globals";
import { startInProcess, TEST_NOW } from "../../../server/in-process";
import { drainOutbox, textOf } from "../checks/checks.fixture";
import {
  cardOf,
  choose,
  create,
  FRESH,
  openGalleries,
  picture,
  pressOn,
  soon,
  storedAs,
  titles,
} from "./photos.fixture";
import { clientState, galleryExpiryLabel } from "./record";

/**
 * The path has no end anchor, so this covers making a gallery as well as extending it and adding
 * photos to it.
 */
const WRITES = { method: "WRITE", path: /^\/api\/my\/galleries/ };
const PHOTOS = { method: "POST", path: /\/photos$/ };

test.each([
  [90 * 60, "ещё 1\u00a0ч"],
  [25 * 3600 + 600, "ещё 1 день 1\u00a0ч"],
  [59, "ещё 0\u00a0мин"],
  [0, "истекла"],
])("%i seconds before its end a gallery reads «%s»", (seconds, label) => {
  // 90 minutes give one full hour, and the rest is dropped. 90,600 seconds are 25 full hours, so
  // one day and one hour. At 59 seconds the minutes are already 0, but the gallery has not expired
  // yet.
  expect(galleryExpiryLabel(new Date(TEST_NOW + seconds * 1000).toISOString(), TEST_NOW)).toBe(label);
});

test("a download outweighs the client's views", () => {
  const labels = [
    [0, 0],
    [1, 0],
    [2, 0],
    [2, 1],
    [2, 3],
  ].map(([viewCount, downloadCount]) => clientState({ viewCount, downloadCount })[0]);
  expect(labels).toEqual(["не открывали", "открыта", "просмотрена · 2", "скачана", "скачана · 3"]);
});

// Four writes wait in the queue, one for the gallery and one for each photo, so nth runs from the
// first to the last of them.
test.each([
  ["dropReply", 1],
  ["dropReply", 3],
  ["garbleReply", 2],
  ["cut", 1],
  ["cut", 4],
] as const)(
  "after %s on write %i, a gallery made offline has arrived once with its three photos",
  async (fault, nth) => {
    const { server, setOnline } = await openGalleries();
    setOnline(false);
    create("Свадьба");
    await soon(titles).toContain("Свадьба");
    choose("Свадьба", [0, 1, 2].map(picture));
    await soon(() => cardOf("Свадьба")?.textContent).toContain("Ждут отправки: 3");

    // Armed only after the offline work, so the count starts with the first write that is sent
    // once there is a network.
    const struck = server.switches[fault]({ ...WRITES, nth });
    // The page is closed, and opened again with a network.
    vi.restoreAllMocks();
    await openGalleries(server);
    await drainOutbox();
    // Without this check the test would also pass if the fault had never struck.
    expect(struck.hits).toBe(1);
    expect(storedAs(server, "Свадьба").map(({ photos }) => photos.length)).toEqual([3]);
    await soon(() => cardOf("Свадьба")?.textContent).toContain("3 фото");
    // The four seeded galleries and the new one: the copy on the device and the one on the server
    // share a card.
    expect(titles()).toHaveLength(5);
  },
);

test("a gallery needs no title", async () => {
  const { server, setOnline } = await openGalleries();
  setOnline(false);
  create("");
  // The card falls back to this title when the given one is blank, and the server's copy is looked
  // up by the same word below.
  await soon(titles).toContain("Галерея");
  setOnline(true);
  await drainOutbox();
  expect(storedAs(server, "Галерея")).toHaveLength(1);
});

test("a gallery whose reply was lost stands once", async () => {
  const { server } = await openGalleries();
  const lost = server.switches.dropReply(WRITES);
  create("Свадьба");
  await lost.hit;
  await openGalleries(server);
  // The creation is still queued while the server already has the gallery, the very state in which
  // it could be shown twice.
  expect(await globalThis.TarkelPWA?.queuedEntries()).toHaveLength(1);
  expect(titles().filter((title) => title === "Свадьба")).toHaveLength(1);
});

test("a gallery made on this device does not come back after it is deleted", async () => {
  const { server, toasts } = await openGalleries();
  create("Свадьба");
  // Waits for the enabled button, because a click on a disabled one does nothing.
  await soon(() => cardOf("Свадьба")?.querySelector("[data-gallery-del]:enabled")).toBeTruthy();
  pressOn("Свадьба", "data-gallery-del");
  await soon(() => document.querySelector("dialog[open]")?.textContent).toContain("Клиент потеряет доступ");
  document.querySelector<HTMLElement>("dialog[open] .actions button:last-child")?.click();
  await soon(titles).not.toContain("Свадьба");
  await soon(() => toasts).toEqual(["Галерея создана", "Галерея удалена"]);

  await openGalleries(server);
  expect(titles()).toHaveLength(4);
  // The list alone would not prove it: the device must hold no confirmed row of the gallery
  // either.
  expect((await globalThis.TarkelPWA?.ownRows())?.confirmed).toEqual([]);
});

test("an expired gallery takes no photos until it is extended, and a second press extends it no further", async () => {
  const expired = "Выпускники у фонтана";
  const { server, setOnline, toasts } = await openGalleries();
  expect(cardOf(expired)?.querySelector("input")?.disabled).toBe(true);
  setOnline(false);
  // Each press waits for its own toast, so the second one is made after the first has been
  // answered.
  for (const presses of [1, 2]) {
    pressOn(expired, "data-gallery-extend");
    await soon(() => toasts.length).toBe(presses);
  }
  setOnline(true);
  await soon(() => cardOf(expired)?.querySelector("input")?.disabled).toBe(false);
  await drainOutbox();
  expect(storedAs(server, expired)).toMatchObject([{ extendedCount: 1 }]);
});

test("a gallery that was extended on another device can be extended here once that is seen", async () => {
  const { server, toasts } = await openGalleries();
  const [gallery] = storedAs(server, FRESH);
  // Sent past the page, so the card still shows the gallery as it was before this extension.
  await server.api("photographer").post(`/api/my/galleries/${gallery?.id}/extend`);
  pressOn(FRESH, "data-gallery-extend");
  await soon(() => toasts).toEqual(["Срок галереи уже изменён"]);
  // Presses again on each round and reads the last toast at once, which may still be that of an
  // earlier round. The interval of a second gives each press time to be answered.
  const extended = () => {
    pressOn(FRESH, "data-gallery-extend");
    return toasts.at(-1);
  };
  await expect.poll(extended, { interval: 1000 }).toBe("Галерея продлена ещё на 2 дня");
});

test("a gallery with an amount is made directly, once, and shows its link", async () => {
  const { server } = await openGalleries();
  server.switches.dropReply({ ...WRITES, times: 1 });
  // With the list held back, the form could not show its failure in time if it waited for the
  // reload.
  const list = server.switches.hold({ method: "GET", path: "/api/my/galleries" });
  create("Портрет", "250,5");
  // The failure is told at once, not when the list has been read.
  await soon(() => textOf("#galleryForm")).toMatch(/сет|связ|fetch/i);
  list.off();
  // The form is sent again unchanged, and the server must recognise it as the same gallery.
  document.querySelector<HTMLFormElement>("#galleryForm")?.requestSubmit();
  // The comma is read as a decimal one, and the card rounds 250.5 to 251. \s also matches a
  // no-break space.
  await soon(() => cardOf("Портрет")?.textContent).toMatch(/251\s₽/);
  const [gallery, ...twins] = storedAs(server, "Портрет");
  expect(twins).toEqual([]);
  await soon(() => document.querySelector<HTMLInputElement>("[open] #galleryShareUrl")?.value).toBe(
    `${location.origin}/g/${gallery?.token}`,
  );
});

test("after a lost reply the next client's gallery is another one, with an amount or without", async () => {
  const { server } = await openGalleries();
  server.switches.dropReply({ ...WRITES, times: 1 });
  create("Клиент", "500");
  await soon(() => textOf("#galleryForm")).toMatch(/сет|связ|fetch/i);
  // Closing the dialog gives the attempt up. Unlike a second submit of the open form, the same
  // title and amount entered later mean a new gallery.
  document.querySelector<HTMLDialogElement>("#galleryDialog")?.close();
  create("Без суммы");
  await soon(() => storedAs(server, "Без суммы").length).toBe(1);
  await drainOutbox();
  create("Клиент", "500");
  await soon(() => document.querySelector("[open] #galleryShareUrl")).toBeTruthy();
  expect(storedAs(server, "Клиент")).toHaveLength(2);
});

test("a photo that the device could not keep waits for the retry, which queues only that one", async () => {
  const { server, setOnline } = await openGalleries();
  setOnline(false);
  // The real method is kept before the spy replaces it. The replacement is a plain function, not
  // an arrow, because put must be called on the store that it was invoked on.
  const { put } = IDBObjectStore.prototype;
  const full = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, row) {
    if (row.body?.filename === "IMG_4211.jpg") throw new DOMException("Full", "QuotaExceededError");
    return put.call(this, row);
  });
  choose(FRESH, [0, 1, 2].map(picture));
  await soon(() => textOf(".gallery-progress.has-fail")).toContain("Сохранено 2 из 3");
  full.mockRestore();
  pressOn(FRESH, "data-gallery-retry");
  await soon(() => cardOf(FRESH)?.textContent).toContain("Ждут отправки: 3");
  setOnline(true);
  await drainOutbox();
  // Two photos were queued at once and one by the retry. More than three requests would mean that
  // the retry had sent a saved photo again.
  expect(server.switches.requests(PHOTOS)).toHaveLength(3);
  // Skips the three photos that the gallery had from the start.
  const arrived = storedAs(server, FRESH)[0]?.photos.slice(3);
  expect(arrived).toMatchObject(Array(3).fill({ width: 600, height: 400, file: { type: "image/jpeg" } }));
});

// The gallery holds four photos after the first one has arrived. A different picture makes five,
// while the same picture again leaves it at four.
test.each([
  ["another", 1, "5 фото"],
  ["the same", 0, "4 фото"],
])("%s photo that has left is counted right when the signal goes after it", async (_which, variant, count) => {
  const { server } = await openGalleries();
  choose(FRESH, [picture(0)]);
  await soon(() => cardOf(FRESH)?.textContent).toContain("4 фото");
  const arrival = server.switches.holdReply(PHOTOS);
  choose(FRESH, [picture(variant)]);
  await arrival.hit;
  // The reads are cut before the held reply is released, so the page learns that the photo has
  // arrived but cannot fetch a new list to count from.
  server.switches.cut({ method: "GET", path: /^\/api\/my\// });
  arrival.off();
  await drainOutbox();
  await soon(() => cardOf(FRESH)?.textContent).toContain(count);
  await openGalleries(server);
  await soon(() => cardOf(FRESH)?.textContent).toContain(count);
});

test("with a network, photos that the device has no room for go directly, each once", async () => {
  const { server } = await openGalleries();
  const { put } = IDBObjectStore.prototype;
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, row) {
    // Only rows that carry a file are refused, so other records can still be stored. One photo can
    // be queued and two must go directly: 3 + 3 = 6.
    if (row.body?.file && row.body.filename !== "IMG_4211.jpg") throw new DOMException("Full", "QuotaExceededError");
    return put.call(this, row);
  });
  choose(FRESH, [0, 1, 2].map(picture));
  await soon(() => cardOf(FRESH)?.textContent).toContain("6 фото");
  await drainOutbox();
  expect(storedAs(server, FRESH)[0]?.photos).toHaveLength(6);
});

test.each([
  [
    "offline access off",
    () => {
      globalThis.TarkelOfflineAccess?.setEnabled(false);
      // The setting would outlive this test, so it is put back even if the test fails.
      onTestFinished(() => void globalThis.TarkelOfflineAccess?.setEnabled(true));
    },
  ],
  [
    "a full phone",
    async () => {
      vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
        throw new DOMException("Full", "QuotaExceededError");
      });
      // Refreshing here lets the page meet the full storage before any photo is chosen.
      await (await globals.portalPhotosTab?.())?.refresh?.({ canContinue: () => true });
    },
  ],
])("with %s photos go directly, and a lost reply adds none twice", async (_, begin) => {
  const { server, toasts } = await openGalleries();
  await begin();
  server.switches.dropReply({ ...PHOTOS, times: 1 });
  choose(FRESH, [picture(0), new File(["%PDF"], "счёт.pdf", { type: "application/pdf" }), picture(1)]);
  await soon(() => cardOf(FRESH)?.textContent).toContain("5 фото");
  // Two requests for three files: the PDF is left out, and the photo whose reply was lost is not
  // posted again. Without offlineProtocol, neither came through the queue.
  expect(server.switches.requests(PHOTOS).map(({ body }) => body.offlineProtocol)).toEqual([undefined, undefined]);
  await soon(() => toasts).toEqual(["Добавлено фото: 2"]);
});

test("a preview shows the galleries and changes nothing", async () => {
  const server = startInProcess();
  // The manager is logged in, but the page is mounted as that of the photographer.
  const { toasts } = await openGalleries(server, "manager", server.account("photographer").employeeId);
  document.getElementById("galleryCreateBtn")?.click();
  pressOn(FRESH, "data-gallery-extend");
  expect(toasts.slice(-2)).toEqual([
    "Просмотр как фотограф — создание недоступно",
    "Просмотр как фотограф — запись недоступна",
  ]);
  expect(server.switches.requests(WRITES)).toEqual([]);
});
