/*
 * Drives the gallery workspace in a real page against a test server: a photographer goes offline,
 * names a gallery, picks photos, and the queue delivers them once the network is back. A shared
 * opening step waits for the saved copy of the galleries before it cuts the network, since the
 * workspace opens from that copy. The tests then act through buttons and fields, and read the
 * status line, the queue's rows or the server's own list. Between them they hold the workspace to
 * two promises: a repeat makes no duplicate, and nothing typed or chosen is dropped silently.
 */
import { expect, test, vi } from "vitest";
import { page as screen, userEvent } from "vitest/browser";
import type { PortalGalleryRow } from "../../../../contracts/galleries";
import { globals } from "../../../../lib/globals";
import { find } from "../../../../page/page.fixture";
import { mountScreen } from "../../../../tests/support/mount-screen";

const patience = { timeout: 15_000 };

const press = (name: string) => screen.getByRole("button", { name, exact: true }).click();
const said = () => document.querySelector("#ownOfflineWorkspace .cold-status")?.textContent;
/**
 * Reads the label of the selected option, so the mark for a waiting gallery is part of the result.
 */
const chosenGallery = () => find<HTMLSelectElement>("[name=gallery]").selectedOptions[0]?.textContent;

/**
 * Draws a real 40 by 30 image, because the photo preparation has to succeed on it; plain bytes
 * under an image name would not do.
 */
async function picture(name: string, colour: string): Promise<File> {
  const canvas = new OffscreenCanvas(40, 30);
  const context = canvas.getContext("2d");
  if (context) Object.assign(context, { fillStyle: colour }).fillRect(0, 0, 40, 30);
  return new File([await canvas.convertToBlob()], name, { type: "image/png" });
}

async function choose(...files: File[]): Promise<void> {
  await userEvent.upload(find("[name=photos]"), files);
}

async function openGalleries() {
  const mounted = await mountScreen("offline.own-workspace", "photographer");
  const pwa = globalThis.TarkelPWA;
  if (!pwa) throw new Error("The page has no offline layer");
  await pwa.rememberActor();
  // The copy has to be on the device before the network goes: openOwnPage gives up when there is
  // none.
  await vi.waitUntil(() => pwa.savedOwn("galleries"), patience);
  mounted.setOnline(false);
  expect(await globals.openOwnOffline?.("galleries")).toBe(true);
  const api = mounted.server.api("photographer");
  // Gives one photo count for each gallery of that title, so a doubled gallery shows as a second
  // element and a doubled photo as a higher number.
  const stored = async (title: string) =>
    (await api.get<{ galleries: PortalGalleryRow[] }>("/api/my/galleries")).body.galleries
      .filter((each) => each.title === title)
      .map(({ photoCount }) => photoCount);
  return { ...mounted, pwa, stored };
}

test("a gallery and its photos wait together, and arrive once although a reply of each is lost", async () => {
  const { server, setOnline, stored } = await openGalleries();
  await screen.getByLabelText("Новая галерея").fill("Свадьба у моря");
  await press("Создать в очереди");
  await expect.poll(said).toBe("Галерея сохранена в очередь. Можно добавить фотографии");
  expect(chosenGallery()).toBe("Свадьба у моря · в очереди");
  await choose(...(await Promise.all(["red", "green", "blue"].map((colour) => picture(`${colour}.png`, colour)))));
  await press("Сохранить фотографии");
  await expect.poll(said, patience).toBe("Сохранено на телефоне: 3 · ожидают отправки");

  // Each switch loses one reply after a POST, so the queue has to send again without knowing that
  // the first attempt arrived.
  server.switches.dropReply({ method: "POST", path: "/api/my/galleries", times: 1 });
  server.switches.dropReply({ method: "POST", path: /\/photos$/, times: 1 });
  setOnline(true);
  // [3] proves both halves at once: a second gallery would give two elements, a photo sent twice
  // would give [4]. The 40 seconds leave room for the retries within the test's 60.
  await vi.waitFor(async () => expect(await stored("Свадьба у моря")).toEqual([3]), { timeout: 40_000 });
}, 60_000);

test("a page that ended while it kept a new gallery makes no second one", async () => {
  const { pwa } = await openGalleries();
  const create = async () => {
    await press("Создать в очереди");
    await expect.poll(said).toContain("Галерея сохранена в очередь");
  };
  await screen.getByLabelText("Новая галерея").fill("Свадьба у моря");
  let draft: Record<string, unknown> | undefined;
  const draftId = `own-draft|${pwa.ownScope()}|galleries`;
  const look = async () => {
    draft = await pwa.snapshotRow(draftId);
  };
  // The change is announced while the draft still exists, since the workspace clears it after
  // enqueue returns. The listener copies the row at that moment, with the client key in it.
  addEventListener("tarkel:offline-actions-outbox-changed", look, { once: true });
  await create();
  await press("Вернуться");
  // As if the draft's deletion had not come about any more.
  await pwa.snapshotRow(draftId, draft);
  expect(await globals.openOwnOffline?.("galleries")).toBe(true);
  expect(find<HTMLInputElement>("#ownOfflineWorkspace [name=title]").value).toBe("Свадьба у моря");
  await create();
  // Two presses, one row: the restored draft brings its client key back, and the second enqueue
  // carries the same key as the first.
  expect((await pwa.ownRows()).pending).toHaveLength(1);
});

test("a file that cannot be kept stays chosen, and a repeat keeps none twice", async () => {
  const { pwa } = await openGalleries();
  const enqueued = async () => (await pwa.ownRows()).pending.map(({ body }) => body.filename);
  // The first file can be prepared and the second cannot, so the save stops halfway with one photo
  // already in the queue.
  await choose(await picture("one.png", "red"), new File(["no picture"], "two.bmp", { type: "image/bmp" }));
  await press("Сохранить фотографии");
  await expect
    .poll(said, patience)
    .toBe(
      "Сохранено: 1. Не удалось подготовить фотографию. Исходный файл остаётся выбранным. Неотправленные файлы остаются выбранными",
    );
  expect(find<HTMLInputElement>("[name=photos]").files).toHaveLength(2);
  await press("Сохранить фотографии");
  // The count is 1 again although nothing new was queued: a photo kept by the earlier attempt is
  // passed over and still counted as done.
  await expect.poll(said, patience).toContain("Сохранено: 1.");
  expect(await enqueued()).toEqual(["one.jpg"]);
});

test("chosen photos that are not saved yet do not disappear unasked", async () => {
  await openGalleries();
  await choose(await picture("one.png", "red"));
  await press("Вернуться");
  await expect.poll(() => find("#confirmDialog").textContent).toContain("Выбранные фото ещё не сохранены");
  await press("Отмена");
  // Refusing the question makes the leave step throw, and its message lands in the status line
  // while the page stays.
  await expect.poll(said).toBe("Выбранные фото ещё не сохранены");
  await press("Сохранить фотографии");
  await expect.poll(said, patience).toContain("Сохранено на телефоне: 1");
  await press("Вернуться");
  // Saving emptied the file input, so this time leaving asks nothing.
  await expect.poll(() => document.getElementById("ownOfflineWorkspace")).toBeNull();
});
