/*
 * Drives file intake, uploads, picture shrinking and downloads through real DOM events, canvases
 * and `Response` objects, with a held host in place of the server. Intake is judged by what
 * reaches `take` and by the toasts. The upload test steps through requests by hand: `next` yields
 * one that was sent, and the test then answers or drops it. Its order of calls is therefore part
 * of what it checks.
 */
import { expect, test, vi } from "vitest";
import { createCommand } from "../command";
import { heldHost, mountForTest } from "../ground.fixture";
import { fetchFile } from "./download";
import { bindFileIntake, bindPastedPictures } from "./intake";
import { shrinkPicture } from "./picture";
import { createUploads } from "./uploads";

/**
 * Filled with a one-byte letter, so `size` is the exact byte count; the content is no real
 * picture.
 */
const file = (name: string, type = "image/png", size = 1) => new File(["x".repeat(size)], name, { type });

function transferOf(...files: File[]): DataTransfer {
  const transfer = new DataTransfer();
  for (const each of files) transfer.items.add(each);
  return transfer;
}

// The drop meets all three limits: "text" fails the type, "big" has 11 bytes against 10, and "c"
// is the third sound file where two may pass. Hence one toast with three problems, while "a" and
// "b" still go to cell 1.
test("a drop goes to its cell and names what was left out; a paste goes to the cell last pointed at", () => {
  const { host } = heldHost();
  const root = mountForTest(`<p data-day="1">1</p><p data-day="2">2</p><input><dialog>Другое</dialog>`);
  const [first, second, field] = root.children;
  const taken: string[] = [];
  bindFileIntake(host, root, {
    limits: { types: [["image/*"], "Тип"], size: [10, "Размер"], count: [2, "Число"] },
    places: "[data-day]",
    // A pasted "image.png" arrives renamed, so only the part before the first hyphen is compared.
    take: (files, place) => taken.push(`${place.dataset.day}: ${files.map(({ name }) => name.split("-")[0])}`),
  });
  const files = [file("text", "text/plain"), file("big", "image/png", 11), file("a"), file("b"), file("c")];
  first?.dispatchEvent(new DragEvent("drop", { dataTransfer: transferOf(...files), bubbles: true }));
  expect(host.toast.mock.calls).toEqual([["Тип · Размер · Число", "error"]]);

  const clipboardData = transferOf(file("image.png"));
  const paste = (target?: Element) =>
    target?.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
  // Nothing has been pointed at yet, so this paste has no cell and must leave no trace in `taken`.
  paste(document.body);
  second?.dispatchEvent(new PointerEvent("pointerover", { bubbles: true }));
  paste(document.body);
  clipboardData.setData("text/plain", "ячейка таблицы");
  paste(field);
  // Cell 2 is still the one last pointed at, but an open modal dialog lies above the root, so the
  // paste isn't for it.
  root.querySelector("dialog")?.showModal();
  paste(document.body);
  expect(taken).toEqual(["1: a,b", "2: screenshot"]);
});

const card = (id: string, more = "") => `<p data-card="${id}" ${more}>${id}</p>`;

// In the second case "c" is open too but hidden, so "b" is the only one in sight. Two visible open
// cards leave the choice unclear, and neither gets the picture.
test.each([
  ["on a card", card("a", "data-here") + card("b"), "a"],
  ["beside the only open one", card("a") + card("b", "data-open") + card("c", "data-open hidden"), "b"],
  ["beside two open ones", card("a", "data-open") + card("b", "data-open"), "none"],
  ["in a dialog above the cards", `${card("a", "data-open")}<dialog data-here></dialog>`, "none"],
  ["into a field, with the text of a table's cell", `${card("a", "data-open")}<input data-here>`, "none"],
])("a picture that is pasted %s", (_place, markup, meant) => {
  const root = mountForTest(markup);
  const taken: unknown[] = [];
  bindPastedPictures(heldHost().host, root, {
    places: "[data-card]",
    alone: "[data-open]",
    take: (pictures, { dataset }) => taken.push(dataset.card, ...pictures.map(({ name }) => name)),
  });
  const clipboardData = transferOf(file("чек.png"), file("b.txt", "text/plain"));
  const here = root.querySelector("[data-here]") ?? document.body;
  if (here instanceof HTMLDialogElement) here.showModal();
  if (here instanceof HTMLInputElement) clipboardData.setData("text/plain", "ячейка");
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  here.dispatchEvent(event);
  // A paste that isn't taken must keep its default action, or the field would lose the text.
  expect([taken, event.defaultPrevented]).toEqual(meant === "none" ? [[], false] : [[meant, "чек.png"], true]);
});

test("a file whose answer was lost is sent again with the same key and bytes, and holds no other back", async () => {
  const { host, next } = heldHost();
  const attach = createCommand(host, { failure: "Не загружен" });
  const prepare = vi.fn(async ({ name }: File) => file(`small-${name}`));
  const uploads = createUploads({
    prepare,
    send: ({ name }, key) => attach.send({ path: "/api/receipt", key, body: { name } }),
    changed() {},
  });
  uploads.add([file("a")]);
  const firstPass = uploads.send();
  const lost = await next();
  // Added while "a" is still unanswered, to show that a running pass also gets to "b".
  uploads.add([file("b")]);
  void uploads.send();
  lost.drop();
  const other = await next();
  // The one done is "a", though its answer was lost: `done` counts finished attempts, and "b" is
  // still unanswered.
  expect(uploads.progress).toEqual({ done: 1, total: 2 });
  other.answer({ ok: true });
  expect([await firstPass, uploads.waiting]).toMatchObject([false, [{ error: expect.stringContaining("Нет сети") }]]);

  const secondPass = uploads.send();
  const repeat = await next();
  repeat.answer({ ok: true });
  // Two calls of `prepare` for three requests: the repeat reuses the file already made for "a".
  expect([await secondPass, repeat.body, prepare.mock.calls.length]).toEqual([true, lost.body, 2]);
});

// 400×100 is scaled by 200/400; 40×100 already fits and isn't enlarged; 1×900 is scaled by 1/9,
// where the width would round to 0 and is held at 1.
test.each([
  [400, 100, 200, [200, 50]],
  [40, 100, 200, [40, 100]],
  [1, 900, 100, [1, 100]],
])("a picture of %i×%i is shrunk to %i as %j", async (width, height, side, size) => {
  const canvas = new OffscreenCanvas(width, height);
  // Some browsers refuse `convertToBlob` on a canvas that never had a context.
  canvas.getContext("2d");
  const shrunk = await shrinkPicture(new File([await canvas.convertToBlob()], "чек 1.2.png"), { side });
  const picture = await createImageBitmap(shrunk);
  expect([shrunk.name, shrunk.type, picture.width, picture.height]).toEqual(["чек 1.2.jpg", "image/jpeg", ...size]);
});

const NO_FILE = "Сервер не вернул файл заявленного формата";

// For "a.gz" no first bytes are known, so only its media type or its emptiness can refuse it. The
// "a.xlsx" reply has a neutral type and fails on its first bytes, which aren't "PK".
test.each([
  ["a.csv", "text/csv; charset=utf-8", "a;b", 200, "a.csv"],
  [undefined, "application/pdf", "%PDF-1.7", 200, "Лист.pdf"],
  ["a.csv", "text/html", "<html>Вход</html>", 200, NO_FILE],
  ["a.gz", "application/json", '{"ok":true}', 200, NO_FILE],
  ["a.csv", "text/plain", "Шлюз недоступен", 200, NO_FILE],
  ["a.xlsx", "application/octet-stream", "<html>", 200, NO_FILE],
  ["a.gz", "application/gzip", "", 200, NO_FILE],
  ["a.csv", "application/json", '{"error":"Нет доступа"}', 403, "Нет доступа"],
])("the download of %s as %s", async (name, type, body, status, result) => {
  // Both forms of the name are sent, so "Лист.pdf" proves that `filename*` wins and is decoded.
  const disposition = `attachment; filename="????.pdf"; filename*=UTF-8''${encodeURIComponent("Лист.pdf")}`;
  const headers = { "Content-Type": type, "Content-Disposition": disposition };
  const transport = { ...heldHost().host.transport, request: async () => new Response(body, { status, headers }) };
  const outcome = fetchFile({ transport }, "/api/export", name).then(
    (saved) => saved.name,
    (error) => error.message,
  );
  expect(await outcome).toBe(result);
});
