/*
 * Runs the viewer in a real browser on its own page partial, beside an outside button and two
 * dialogs. The cases cover refused addresses, failed pictures, gallery steps, focus, and the ways
 * a showing ends. The module keeps its state between tests, so each must leave the viewer shut.
 */
import { afterEach, expect, test } from "vitest";
import { commands, userEvent } from "vitest/browser";
import { elements } from "../../state";
import { openMediaLightbox, showReceiptGallery } from ".";

const PICTURE = document.createElement("canvas").toDataURL();

document.body.innerHTML = `${await commands.readFile("page/partials/media-viewer.html")}
  <button id="outside">Фото</button><dialog id="owner"><button>Фото</button></dialog><dialog id="other"><button>Да</button></dialog>`;

// The viewer looks its parts up in `elements` at each call, so filling it after the import is soon
// enough.
for (const part of document.querySelectorAll("[id]")) Reflect.set(elements, part.id, part);
const { mediaLightbox: box, mediaLightboxImg: image, mediaLightboxError: note, mediaLightboxNext: next } = elements;
const [owner, other] = document.querySelectorAll("dialog");

afterEach(() => {
  // Ends a showing at once, without the fade, and brings the box home before the dialogs close.
  dispatchEvent(new Event("pagehide"));
  owner?.close();
  other?.close();
});

test.each(["javascript:alert(1)", " JaVa\nScript:alert(1)", "data:text/html,<p>", "file:///etc/passwd", ""])(
  "refuses the address %j",
  (address) => {
    openMediaLightbox(address);
    expect([image?.src, note?.hidden, elements.mediaLightboxDownload?.hidden]).toEqual(["", false, true]);
  },
);

test("a picture that fails shows the note and keeps its link; the next one hides it", async () => {
  openMediaLightbox("data:image/png;base64,AAAA", "Чек");
  await expect.poll(() => note?.hidden).toBe(false);
  expect([image?.hidden, elements.mediaLightboxDownload?.href]).toEqual([true, "data:image/png;base64,AAAA"]);
  openMediaLightbox("/receipts/1");
  // Checked at once, before an answer from this address could change the note again.
  expect([image?.hidden, note?.hidden, image?.src]).toEqual([false, true, `${location.origin}/receipts/1`]);
});

test("a gallery steps by keys and buttons; the focus stays inside and then returns", async () => {
  const thumbnail = document.getElementById("outside");
  thumbnail?.focus();
  showReceiptGallery({ items: ["Первый", "Второй", "Третий"].map((name) => ({ url: PICTURE, name })), i: 0 });
  // From index 0 the step gives (0 - 1 + 3) % 3 = 2, the third picture.
  await userEvent.keyboard("{ArrowLeft}");
  expect([image?.alt, elements.mediaLightboxCount?.textContent]).toEqual(["Третий", "3 / 3"]);
  // The focus stands on the first control, so Shift+Tab goes round to the last, the next button.
  // Enter there steps from 2 to 0.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  expect([image?.alt, document.activeElement]).toEqual(["Первый", next]);
  // The viewer answers a focus outside it by focusing its first control.
  thumbnail?.focus();
  expect(document.activeElement).toBe(elements.mediaLightboxClose);
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => box?.hidden).toBe(true);
  expect([next?.hidden, document.activeElement]).toEqual([true, thumbnail]);
});

test.each<[string, () => void]>([
  ["its dialog closes", () => owner?.close()],
  [
    "its dialog closes and opens again",
    () => {
      owner?.close();
      owner?.showModal();
    },
  ],
  ["another dialog opens", () => other?.showModal()],
  ["the address changes", () => dispatchEvent(new Event("hashchange"))],
])("goes home when %s", async (_when, change) => {
  owner?.showModal();
  openMediaLightbox(PICTURE);
  expect(box?.parentElement).toBe(owner);
  change();
  // The partial opens the body, so the box is home when it is the first element again.
  await expect.poll(() => [box?.hidden, document.body.firstElementChild]).toEqual([true, box]);
});

test("an opening during the fade keeps the viewer", async () => {
  openMediaLightbox(PICTURE);
  elements.mediaLightboxClose?.click();
  // Comes within the 180 ms fade, so show has to cancel the timer that the close has set.
  openMediaLightbox(PICTURE, "Второе");
  // Timers fire in order: the fade's would have come first.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect([box?.hidden, image?.alt]).toEqual([false, "Второе"]);
});
