// The real dictionaries on the real workday: a language changes what is read, never what is saved or whether it fits.
import type { Page } from "@playwright/test";
import { TRANSLATED_ATTRIBUTES } from "../shell/kit/i18n/phrases";
import { expect, test } from "./support/app";
import { cardOf, openWorkday, storedShift } from "./support/business-day";
import { untilSettled } from "./support/late-parts";
import { layoutFaults } from "./support/layout";

const VERA = "Вера Зимина";

async function chooseInSettings(page: Page, language: string, currency: string): Promise<void> {
  await page.goto("/#settings");
  await page.locator("[data-page-tab=look]").click();
  await page.locator("#prefLanguage").selectOption(language);
  await page.locator(`[data-look-currency=${currency}]`).click();
  if (language === "en") await expect(page.locator("#lookCurrency button")).toHaveText(["₽ Roubles", "✦ Pixes"]);
  await page.locator(".nav-item[data-route=today]").click();
}

/**
 * Every text and translated attribute of the side panel and the workday, with its blanks. Without the strip of changes, which
 * is read a while after each of them.
 */
function wordsOf(page: Page): Promise<string[]> {
  return page
    .locator(".sidebar *, [data-route-page=today] :not(#workdayChangeStrip, #workdayChangeStrip *)")
    .evaluateAll(
      (elements, names) =>
        elements.flatMap((element) => [
          ...[...element.childNodes].flatMap((node) => (node instanceof Text && node.data.trim() ? node.data : [])),
          ...names.flatMap((name) => element.getAttribute(name) || []),
        ]),
      TRANSLATED_ATTRIBUTES,
    );
}

test("a shift saved in English with coins holds Russian values, and Russian comes back word for word", async ({
  app,
}) => {
  test.slow();
  const page = await openWorkday(app, "manager");
  await untilSettled(page);
  // Durations and ages would otherwise move on between the two readings.
  await page.clock.setFixedTime(await page.evaluate(() => Date.now()));
  const card = cardOf(page, VERA);
  const coins = page.locator("#betaStrip .tarkel-currency-unit");
  const untouched = structuredClone(storedShift(app, VERA).fields);

  async function saveLevel(label: string, code: string): Promise<void> {
    await card.locator("[data-field=status]").selectOption({ label });
    await expect.poll(() => storedShift(app, VERA).fields).toEqual({ ...untouched, level_code: code });
    await expect(page.locator("#saveState")).toHaveText(/видно всем|visible to all/);
  }

  await card.locator("[data-beta-toggle]").click();
  await saveLevel("Н — Новичок", "N");
  // The same way as later on: coming back from the settings reads the day again.
  await chooseInSettings(page, "ru", "rub");
  await expect(page.locator("#saveState")).toHaveText("Загружено из базы");
  const before = await wordsOf(page);

  await chooseInSettings(page, "en", "pix");
  await expect(page.locator("#addRowButton")).toHaveText(/^Add .*shift$/);
  await expect(coins.first()).toBeVisible();
  // The equipment is a word that the dictionary knows, and every save sends the whole shift.
  expect(untouched.category).toBe("переходник");
  await saveLevel("SSH — Senior staff", "SSH");
  await saveLevel("N — Beginner", "N");

  await chooseInSettings(page, "ru", "rub");
  await expect.poll(() => wordsOf(page)).toEqual(before);
});

for (const [width, fontScale] of [
  [390, "standard"],
  [360, "large"],
] as const) {
  test(`the Kazakh workday fits a phone of ${width} px with ${fontScale} text, a card open`, async ({ app }) => {
    const storage = { "tk:prefs": JSON.stringify({ language: "kk", fontScale }) };
    const page = await app.open("manager", { route: "today", phone: true, storage });
    await page.setViewportSize({ width, height: 800 });
    // His card has the most to show: a second point and a long time since the last check.
    const card = cardOf(page, "Глеб Орлов");
    await card.locator("[data-beta-toggle]").tap();
    await expect(card.getByRole("button", { name: "Шығуды жою" })).toBeVisible();
    await expect(card).toContainText("сағ");
    await expect.poll(() => layoutFaults(page)).toEqual([]);
  });
}
