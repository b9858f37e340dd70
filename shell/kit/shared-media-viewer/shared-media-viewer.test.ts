import { afterEach, expect, test } from "vitest";
import { commands, userEvent } from "vitest/browser";
import type { ShipGallery } from "../../../contracts/media";
import { sharedMediaViewer } from ".";

const PICTURE = document.createElement("canvas").toDataURL();

document.body.innerHTML = `${await commands.readFile("page/partials/media-viewer.html")}
  <button id="outside">Фото</button><dialog id="owner"><button>Фото</button></dialog><dialog id="other"><button>Да</button></dialog>`;

const elements: PageElements = Object.fromEntries(
  [...document.querySelectorAll("[id]")].map((part) => [part.id, part]),
);
const { mediaLightbox: box, mediaLightboxImg: image, mediaLightboxError: note, mediaLightboxNext: next } = elements;
const [owner, other] = document.querySelectorAll("dialog");
let gallery: ShipGallery | null = null;

const viewer = sharedMediaViewer.bind({
  getElements: () => elements,
  getShipGallery: () => gallery,
  setShipGallery: (value) => {
    gallery = value;
  },
  galleryStep: (delta) => viewer.openMediaLightbox(PICTURE, `шаг ${delta}`),
});

afterEach(() => {
  dispatchEvent(new Event("pagehide"));
  owner?.close();
  other?.close();
});

test.each(["javascript:alert(1)", " JaVa\nScript:alert(1)", "data:text/html,<p>", "file:///etc/passwd", ""])(
  "refuses the address %j",
  (address) => {
    viewer.openMediaLightbox(address);
    expect([image?.src, note?.hidden, elements.mediaLightboxDownload?.hidden]).toEqual(["", false, true]);
  },
);

test("a picture that fails shows the note and keeps its link; the next one hides it", async () => {
  viewer.openMediaLightbox("data:image/png;base64,AAAA", "Чек");
  await expect.poll(() => note?.hidden).toBe(false);
  expect([image?.hidden, elements.mediaLightboxDownload?.href]).toEqual([true, "data:image/png;base64,AAAA"]);
  viewer.openMediaLightbox("/receipts/1");
  expect([image?.hidden, note?.hidden, image?.src]).toEqual([false, true, `${location.origin}/receipts/1`]);
});

test("a gallery steps by keys and buttons; the focus stays inside and then returns", async () => {
  const thumbnail = document.getElementById("outside");
  thumbnail?.focus();
  gallery = { items: [], i: 0 };
  next?.removeAttribute("hidden");
  viewer.openMediaLightbox(PICTURE);
  await userEvent.keyboard("{ArrowLeft}");
  expect(image?.alt).toBe("шаг -1");
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  expect([image?.alt, document.activeElement]).toEqual(["шаг 1", next]);
  thumbnail?.focus();
  expect(document.activeElement).toBe(elements.mediaLightboxClose);
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => box?.hidden).toBe(true);
  expect([gallery, next?.hidden, document.activeElement]).toEqual([null, true, thumbnail]);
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
  viewer.openMediaLightbox(PICTURE);
  expect(box?.parentElement).toBe(owner);
  change();
  await expect.poll(() => [box?.hidden, document.body.firstElementChild]).toEqual([true, box]);
});

test("an opening during the fade keeps the viewer", async () => {
  viewer.openMediaLightbox(PICTURE);
  viewer.closeMediaLightbox();
  viewer.openMediaLightbox(PICTURE, "Второе");
  // Timers fire in order: the fade's would have come first.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect([box?.hidden, image?.alt]).toEqual([false, "Второе"]);
});
