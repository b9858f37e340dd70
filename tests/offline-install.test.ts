/*
 * Raises the browser's install offer by hand and moves the app's clock, then checks when the
 * banner or the iPhone steps come up. Both tests open the settings screen, and in both a dismissal
 * has to hold until enough time has passed or a forced call overrides it.
 */
import type { Page } from "@playwright/test";
import { DAY_MS } from "../lib/durations";
import { expect, test } from "./support/app";
import { button } from "./support/business-day";

/** Answers whether the browser's own bar was held back. */
function offerInstallation(page: Page): Promise<boolean> {
  return page.evaluate(() => {
    const prompt = async () => document.body.setAttribute("data-asked", "");
    // dispatchEvent returns false once a listener has called preventDefault on a cancelable event,
    // so the negation answers true when the page took the offer over.
    return !dispatchEvent(Object.assign(new Event("beforeinstallprompt", { cancelable: true }), { prompt }));
  });
}

test("the banner stands in for the browser's offer, and stays away for a week once dismissed", async ({ app }) => {
  const page = await app.open("manager", { route: "settings" });
  const banner = page.locator("#pwaInstallBanner");
  expect(await offerInstallation(page)).toBe(true);
  await banner.getByRole("button", { name: "Позже" }).click();
  await expect(banner).toBeHidden();

  await app.setClock(app.world.now() + 3 * DAY_MS);
  await offerInstallation(page);
  await expect(banner).toBeHidden();
  // Five days on top of the three make eight, which is past the week, so this offer must bring the
  // banner back.
  await app.setClock(app.world.now() + 5 * DAY_MS);
  await offerInstallation(page);
  await button(page, "Установить").click();
  await expect(page.locator("body")).toHaveAttribute("data-asked");
  await expect(banner).toBeHidden();
});

test("an iPhone is shown the steps once, and again only when it asks", async ({ app }) => {
  const page = await app.open("manager", { route: "settings", phone: true });
  const sheet = page.getByRole("dialog", { name: "Установка на iPhone" });
  await page.evaluate(() => Object.defineProperty(navigator, "userAgent", { value: "Mozilla/5.0 (iPhone)" }));
  await app.fastForward(4500);
  await expect(sheet.getByRole("listitem")).toHaveCount(4);
  await button(page, "Позже").click();
  await page.evaluate(() => TarkelPWA?.showIosInstallHint());
  await expect(sheet).toHaveCount(0);
  // Two forced calls in the same task must still leave a single sheet.
  await page.evaluate(() => [true, true].map((force) => TarkelPWA?.showIosInstallHint(force)));
  await expect(page.locator("#iosOnbScrim")).toHaveCount(1);
});
