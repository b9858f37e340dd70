// The arena in the whole app: beside the workday, in two browsers, and without a network.
import type { Page } from "@playwright/test";
import { expect, TEST_DATE, test } from "./support/app";
import { openWorkday } from "./support/business-day";
import { saw } from "./support/messages";

const CREATE = { method: "POST", path: "/api/work-day/duels" };

/**
 * Expects the form of the money match to be open already. It goes through the check and then the
 * launch, but waits for no result, so it serves the test without a network as well.
 */
async function launchPair(page: Page): Promise<void> {
  await page.getByLabel("Первый фотограф").selectOption("103");
  await page.getByLabel("Второй фотограф").selectOption("104");
  await page.getByRole("button", { name: "Весь день" }).click();
  await page.getByRole("button", { name: "Проверить и запустить" }).click();
  await page.getByRole("button", { name: "Запустить и зарезервировать ставки" }).click();
}

const cardIn = (page: Page) => page.locator("[data-duel-card-id]", { hasText: "Марья Ёлкина" });

test("a duel made in the arena shows on a colleague's workday, and both hear of an overtaking", async ({ app }) => {
  const arena = await app.open("manager", { route: "duels" });
  const workday = await app.open("owner", { route: "today" });
  await arena.getByRole("button", { name: "Денежный матч" }).click();
  await launchPair(arena);
  await expect(cardIn(arena)).toContainText("Идёт сейчас");
  const banner = workday.locator("#workdayDuelBanner");
  // The s flag lets .* run across line breaks, and \s accepts whichever space groups the digits.
  // The order counts: title, name, 4 600, then 2 750.
  await expect(banner).toContainText(/Зарубы рабочего дня.*Марья Ёлкина.*4\s600.*2\s750/s);

  // One check is enough for the overtaking: 2 750 + 3 000 = 5 750, which is more than 4 600.
  app.switches.deliverCheck({ employee: "Глеб Орлов", amount: 3000 });
  await Promise.all(
    [arena, workday].map((page) => saw(page, expect.stringContaining("В зарубе сменился лидер: Глеб Орлов"))),
  );

  await banner.getByRole("button").first().click();
  await expect(workday.locator("[data-duels-filter][aria-pressed=true]")).toContainText("Фотографы");
  await expect(workday.locator("[data-workday-duel-count]")).toHaveText("6");
});

test("on a repeat visit the day's duels have their room before the server names them", async ({ app }) => {
  const page = await openWorkday(app, "manager", { phone: true });
  const banner = page.locator("#workdayDuelBanner");
  await expect(banner).toContainText("Зарубы рабочего дня");
  // Held before the reload, so the banner can be looked at without its data for as long as the
  // checks need. off() then lets the answer through.
  const day = app.switches.hold({ path: /^\/api\/work-day\?/ });
  await page.reload();
  await expect(page.locator(".beta-row").first()).toBeVisible();
  // Playwright calls an element visible only if its box has a size. Together with the next check
  // this means that room is kept though nothing stands in it yet.
  await expect(banner).toBeVisible();
  await expect(banner).toBeEmpty();
  day.off();
  await expect(banner).toContainText("Зарубы рабочего дня");
});

test("a duel made on a phone without a network starts once when it is back", async ({ app }) => {
  const page = await app.open("manager", { route: "duels", phone: true });
  await page.getByRole("tab", { name: "Денежный матч" }).click();
  await page.getByLabel("Первый фотограф").waitFor();
  await page.evaluate(() => TarkelPWA?.renderWaitingActions(null));
  const duels = `/api/work-day/duels?scope=network&date=${TEST_DATE}&city=severogorsk&limit=300`;
  // The network may go only after this reading has been saved on the device. Going offline earlier
  // would make the outcome depend on how fast the saving was.
  await expect.poll(() => page.evaluate((path) => TarkelOfflineOperations?.whenReadSaved(path), duels)).toBe(true);
  await page.context().setOffline(true);
  await launchPair(page);
  await expect(page.locator("#duelsWaiting")).toContainText("Команда Арены");
  await page.context().setOffline(false);
  await expect(cardIn(page)).toContainText("Идёт сейчас");
  // The card alone would not show a repeated sending; the count of POST requests does.
  expect(app.switches.requests(CREATE)).toHaveLength(1);
});

test("the arena loads none of the workday's code, and the workday of the arena's only the banner", async ({ app }) => {
  async function scriptsOf(route: string, shown: string): Promise<string> {
    const page = await app.open("manager", { route });
    await page.locator(shown).first().waitFor();
    return page.evaluate(() => [...document.scripts].map(({ src }) => src).join("\n"));
  }
  const [arena, workday] = [
    await scriptsOf("duels", "[data-duel-card-id]"),
    await scriptsOf("today", "#workdayDuelBanner button"),
  ];
  // The optional group allows for a build hash: arena.js and arena.1a2b3c4d.js both count, but
  // arena-card.js does not. Parts with longer names, shared by both screens, thus stay out of the
  // comparison.
  const ownScripts = (scripts: string) =>
    ["arena", "workday"].filter((area) => new RegExp(`/${area}(\\.\\w{8,})?\\.js`).test(scripts));
  expect([ownScripts(arena), ownScripts(workday)]).toEqual([["arena"], ["workday"]]);
});
