/*
 * Drives the photographer's gallery list through lost connections and a page that ends in the
 * middle of its work. The tests enter through openGalleries, which waits for the expected number
 * of cards, and then work on one card found by its title. Photos come ready-made from the seed, or
 * are drawn large in the browser where preparing them has to take time. What the device kept is
 * judged only after a close, a reload or a return of the network.
 */
import type { Page } from "@playwright/test";
import { seededPicture } from "../server/galleries/seed/pictures";
import { expect, test } from "./support/app";
import { layoutFaults } from "./support/layout";
import { saw } from "./support/messages";

/**
 * setInputFiles wants a name, a mimeType and a Node Buffer, so the seed's fields are renamed and
 * its content wrapped. The three photos here are the 3 in the messages and the three widths
 * further down.
 */
const PHOTOS = [0, 1, 2]
  .map(seededPicture)
  .map(({ name, type, content }) => ({ name, mimeType: type, buffer: Buffer.from(content) }));

/**
 * The title is matched as a substring, so "Свадьба" finds the card called "Свадьба <b>". The
 * locator is resolved again at each use and therefore still works after a redraw or a reload.
 */
const cardOf = (page: Page, title: string) => page.locator(".gallery-card", { hasText: title });

/**
 * The count doubles as the wait for the list: 4 cards to begin with, 5 once a test has added its
 * own.
 */
async function openGalleries(page: Page, count = 4): Promise<void> {
  await page.getByRole("button", { name: "Открыть меню" }).click();
  await page.locator("#portalTabs").getByRole("button", { name: "Галереи" }).click();
  await expect(page.locator(".gallery-card")).toHaveCount(count);
}

test("a gallery made without a network arrives once with its photos, and its link opens signed out", async ({
  app,
}) => {
  const page = await app.open("photographer", { phone: true });
  await openGalleries(page);
  await expect.poll(() => layoutFaults(page)).toEqual([]);
  await page.context().setOffline(true);

  await page.locator("#galleryCreateBtn").click();
  // The tag in the title is deliberate input: the client's heading must later show these
  // characters as text, which fails if the title is ever parsed as HTML.
  await page.locator("#galleryForm").getByLabel("Название").fill("Свадьба <b>");
  await page.keyboard.press("Enter");
  await expect(cardOf(page, "Свадьба")).toContainText("Сохранено на устройстве");
  await cardOf(page, "Свадьба").locator("input").setInputFiles(PHOTOS);
  await expect(cardOf(page, "Свадьба")).toContainText("Ждут отправки: 3");
  await saw(page, expect.stringContaining("Фото сохранены на устройстве: 3"));

  // The page goes while the context is still offline, so it has no chance to send anything itself.
  // The gallery can only arrive from what the device stored.
  await page.close();
  await page.context().setOffline(false);
  const reopened = await app.openTab(page);
  // The choice of the tab may not have reached the server before the line went.
  await openGalleries(reopened, 5);
  const card = cardOf(reopened, "Свадьба");
  await expect(card).toContainText("3 фото");
  await expect(card).toContainText("не открывали");
  // Counted again after the photos have arrived: a gallery that was created twice would make this
  // 6.
  await expect(reopened.locator(".gallery-card")).toHaveCount(5);
  await card.getByRole("button", { name: "Поделиться ещё раз" }).click();
  // The wait for a value matters, because inputValue on the next line reads whatever the field
  // holds at that moment, even nothing.
  await expect(reopened.locator("#galleryShareUrl")).toHaveValue(/\/g\//);
  const link = await reopened.locator("#galleryShareUrl").inputValue();
  await reopened.keyboard.press("Escape");

  const client = await app.device();
  await client.goto(link);
  await expect(client.getByRole("heading")).toHaveText("Свадьба <b>");
  // naturalWidth stays 0 until an image has loaded, so three times 600 proves that the pictures
  // came through and not merely that three img elements exist.
  const widths = () =>
    client.locator("img").evaluateAll((images: HTMLImageElement[]) => images.map((each) => each.naturalWidth));
  await expect.poll(widths).toEqual([600, 600, 600]);

  // The photographer's tab is not reloaded. The card that said "не открывали" has to learn of the
  // visit by itself once the clock has moved on.
  await reopened.bringToFront();
  await app.fastForward(16_000);
  await expect(card.locator(".chip", { hasText: "открыта" })).toBeVisible();
});

test("without a network a review shows the photo that was saved, and says so of the others", async ({ app }) => {
  const page = await app.open("photographer", { phone: true });
  await openGalleries(page);
  await page.getByRole("button", { name: "Разбор · 3" }).click();
  await page.getByRole("button", { name: "Сохранить фото без сети" }).click();
  await saw(page, "Фото сохранено на устройстве");
  await expect.poll(() => layoutFaults(page)).toEqual([]);
  await page.keyboard.press("Escape");

  await page.context().setOffline(true);
  await page.getByRole("button", { name: "Разбор · 3" }).click();
  // A blob: address is made inside the page, so the picture on the stage did not come from the
  // server.
  await expect(page.locator("[data-pgr-stage] img")).toHaveAttribute("src", /^blob:/);
  // One step to the left lands on photo 4 of 4, which was not saved, so the stage has to show
  // words in place of a picture.
  await page.keyboard.press("ArrowLeft");
  await expect(page.locator("[data-pgr-header]")).toContainText("4 из 4");
  await expect(page.locator("[data-pgr-stage]")).toHaveText("Фото не сохранено на устройстве");
  await page.context().setOffline(false);
  await expect(page.locator("[data-pgr-stage] img")).toHaveAttribute("src", /^\/api\/g\//);
});

/** As a camera makes them: to make one smaller takes a while. */
async function takeLargePhotos(page: Page, count: number) {
  const taken = await page.evaluate((many) => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 4000, height: 3000 });
    const context = canvas.getContext("2d") as CanvasRenderingContext2D;
    return Array.from({ length: many }, (_, place) => {
      // The hue differs by 50 degrees from photo to photo, 0 for the first and 250 for the sixth,
      // so no two files are the same.
      context.fillStyle = `hsl(${place * 50} 80% 50%)`;
      context.fillRect(0, 0, 4000, 3000);
      // A data URL is a header, a comma and the base64 body. Only the body is returned, because
      // evaluate can hand back a string but not a Buffer.
      return canvas.toDataURL("image/jpeg").split(",")[1] ?? "";
    });
  }, count);
  return taken.map((data, place) => ({
    name: `${place}.jpg`,
    mimeType: "image/jpeg",
    buffer: Buffer.from(data, "base64"),
  }));
}

test("photos that were chosen when the phone ended the page arrive once it is opened again", async ({ app }) => {
  const page = await app.open("photographer", { phone: true });
  const photos = await takeLargePhotos(page, 6);
  await openGalleries(page);
  const card = cardOf(page, "Мария и Олег");
  await expect(card).toContainText("3 фото");
  await card.locator("input").setInputFiles(photos);
  // The reload must interrupt a batch that is under way, so the test first waits for the counter
  // to reach at least 2 of 6.
  await expect(card).toContainText(/· [2-6] из 6/);
  await page.reload();
  await app.booted(page);
  await openGalleries(page);
  // 3 photos were there and 6 were chosen. A lost photo would leave the count below 9, and one
  // sent twice would push it above.
  await expect(card).toContainText("9 фото", { timeout: 40_000 });
  await expect(card).not.toContainText(/Готовлю|Ждут/);
});
