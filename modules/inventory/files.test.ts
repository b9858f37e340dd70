/*
 * Runs the files dialog of one stock item in a mounted screen with a test server behind it. Every
 * test begins with openFiles, which shows the catalog, opens the dialog of the camera and waits
 * for its counter. Files then enter through real paste, drop and change events, and the results
 * are read from the counter, the toasts and the server itself. Since uploads and repaints are
 * asynchronous, expect.poll waits for a state before the next step relies on it.
 */
import { expect, test } from "vitest";
import type { ItemFilesReply } from "../../contracts/inventory";
import { mountScreen } from "../../tests/support/mount-screen";
import { at, click, showCatalog, stockOf, textOf } from "./inventory.fixture";

const DIALOG = "#invFilesDialog";
const CAMERA = "Canon 650D";

/**
 * Encodes a real 8 by 8 image instead of made-up bytes, so the code under test can decode it; the
 * offline test later checks that width of 8.
 */
function picture(name: string, type = "image/png"): Promise<File> {
  const canvas = Object.assign(document.createElement("canvas"), { width: 8, height: 8 });
  canvas.getContext("2d")?.fillRect(0, 0, 4, 4);
  return new Promise((resolve) => canvas.toBlob((blob) => resolve(new File([blob ?? ""], name, { type })), type));
}

/**
 * A script cannot construct a FileList directly, so the files go through a DataTransfer, which
 * serves drop, paste and the file input alike.
 */
function transferOf(files: readonly File[]): DataTransfer {
  const transfer = new DataTransfer();
  for (const file of files) transfer.items.add(file);
  return transfer;
}

function drop(...files: File[]): void {
  const dataTransfer = transferOf(files);
  at(DIALOG)?.dispatchEvent(new DragEvent("drop", { bubbles: true, cancelable: true, dataTransfer }));
}

/**
 * Besides the screen it returns open, to open the same dialog again, and list, which asks the
 * server directly and so does not depend on what is painted.
 */
async function openFiles(options?: Parameters<typeof mountScreen>[2]) {
  const screen = await mountScreen("inventory", "manager", options);
  showCatalog();
  const stock = stockOf(screen.server);
  const item = await stock.only(CAMERA);
  const open = () => click(`#inbList [data-inb-files="${item.id}"]`);
  const list = async () =>
    (await screen.server.api("manager").get<ItemFilesReply>(`/api/inventory/${item.id}/files`)).body.items;
  open();
  // Waits for the limit and not for a number of files, so it holds for any starting count.
  await expect.poll(() => textOf("#invFilesCount")).toContain("из 50");
  return { ...screen, stock, item, open, list };
}

test("a pasted picture is among the files, and a copy of it opens without a network", async () => {
  const { toasts, setOnline, open, stock } = await openFiles();
  const clipboardData = transferOf([await picture("image.png")]);
  at(DIALOG)?.dispatchEvent(new ClipboardEvent("paste", { bubbles: true, cancelable: true, clipboardData }));
  await expect.poll(() => textOf("#invFilesCount")).toBe("1 из 50");
  expect((await stock.only(CAMERA)).filesCount).toBe(1);
  // The first button is left out; the labels of the rest tell whether a copy is kept on the
  // device.
  const tools = () =>
    [...document.querySelectorAll(`${DIALOG} .inv-photos button`)].slice(1).map(({ ariaLabel }) => ariaLabel);
  expect(tools()).toEqual(["Сохранить офлайн", "Удалить файл"]);
  click(`${DIALOG} [data-inv-file-save]`);
  await expect.poll(() => toasts.at(-1)).toBe("Файл сохранён офлайн");
  expect(tools()).toEqual(["Открыть офлайн", "Удалить копию", "Удалить файл"]);
  // Closing, going offline and opening again makes the dialog build its list without the network,
  // so the picture has to come from the saved copy.
  click("[data-inv-files-close]");
  setOnline(false);
  open();
  await expect.poll(() => at(`${DIALOG} [data-inv-file-forget]`)).not.toBe(null);
  click(`${DIALOG} [data-inv-file-view]`);
  // naturalWidth stays 0 until an image is decoded, so 8 proves that the bytes were readable, not
  // just that an img element exists.
  await expect.poll(() => at<HTMLImageElement>("#invFilesOfflineView img")?.naturalWidth).toBe(8);
});

test("what does not fit is told together with what is on its way, and files wait dashed until the server has them", async () => {
  const { server, item, toasts, setOnline, list, reload } = await openFiles();
  const file = await picture("витрина.png");
  const bytes = new Uint8Array(await file.arrayBuffer());
  // Spreading the bytes into arguments works for this tiny picture; a large file could exceed the
  // limit on arguments.
  const data = `data:image/png;base64,${btoa(String.fromCharCode(...bytes))}`;
  const api = server.api("manager");
  // 48 files leave room for two. Of the four dropped below, the one of 21 MB is skipped for its
  // size, and of the other three two fit.
  for (let place = 0; place < 48; place++)
    await api.post(`/api/inventory/${item.id}/files`, { name: `${place}.png`, data });
  // The files were posted past the screen, so it has to load again to count them.
  await reload();
  await expect.poll(() => textOf("#invFilesCount")).toBe("48 из 50");
  // Offline comes before the drop, so the two files stay waiting long enough to be counted as
  // local.
  setOnline(false);
  drop(file, new File([new Uint8Array(21 * 1024 * 1024)], "big.png", { type: "image/png" }), file, file);
  await expect.poll(() => toasts.at(-1)).toContain("Пропущено 1: больше 20 МБ · Добавится только 2 — лимит 50");
  expect(toasts.at(-1)).toContain("На устройстве сохранено 2 файла");
  await expect.poll(() => document.querySelectorAll(`${DIALOG} .inv-photos > .is-local`).length).toBe(2);
  setOnline(true);
  await expect.poll(() => textOf("#invFilesCount")).toBe("50 из 50");
  expect(await list()).toHaveLength(50);
  drop(file);
  await expect.poll(() => toasts.at(-1)).toBe("Лимит 50 фото на позицию");
});

test("a refused file shows its reason, and the next one goes once it is taken away", async () => {
  const { server, item, list } = await openFiles();
  // Refuses uploads to this item alone, until heal is called.
  server.switches.refuse({ method: "POST", path: `/api/inventory/${item.id}/files` }, 422);
  drop(await picture("чек.png"));
  await expect.poll(() => textOf("#invFilesRefused .is-failed")).toContain("чек.png");
  expect(textOf("#invFilesCount")).toBe("0 из 50");
  server.switches.heal();
  // The refused file has to leave the queue, with a confirmation, before the next one is dropped.
  click("#invFilesRefused [data-queue-remove]");
  await expect.poll(() => at("#confirmDialog[open]")).not.toBe(null);
  click("#confirmOkBtn");
  await expect.poll(() => at("#invFilesRefused .is-failed")).toBe(null);
  drop(await picture("витрина.png"));
  await expect.poll(async () => (await list()).map(({ name }) => name)).toEqual(["витрина.png"]);
});

test("a WebP photo of a model becomes a JPEG that another city sees too", async () => {
  const { server, item, toasts } = await openFiles();
  click("[data-inv-model-pick]");
  const chooser = at<HTMLInputElement>(`${DIALOG} input[type=file]`);
  // Setting files from a script fires no event, so change is dispatched by hand afterwards.
  if (chooser) chooser.files = transferOf([await picture("canon.webp", "image/webp")]).files;
  chooser?.dispatchEvent(new Event("change"));
  await expect.poll(() => toasts.join()).toContain("Фото модели сохранено");
  await expect.poll(() => textOf(`${DIALOG} .inv-model`)).toContain("canon.jpg");
  const elsewhere = await stockOf(server, "owner", "primorsk").named(CAMERA);
  // every is true for an empty list, so the next check would prove nothing without this one.
  expect(elsewhere.length).toBeGreaterThan(0);
  expect(elsewhere.every(({ modelPhoto }) => modelPhoto?.name === "canon.jpg")).toBe(true);

  // The same server is passed on, so the observer meets the photo that the manager saved, but gets
  // no controls to pick or delete.
  await mountScreen("inventory", "observer", { server });
  showCatalog();
  click(`#inbList [data-inb-files="${item.id}"]`);
  await expect.poll(() => textOf(`${DIALOG} .inv-model`)).toContain("canon.jpg");
  expect(at(`${DIALOG} :is([data-inv-model-pick], [data-inv-file-del])`)).toBe(null);
  expect(at("#invFilesFoot")?.hidden).toBe(true);
});
