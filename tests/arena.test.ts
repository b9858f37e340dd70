// The arena in the whole app: beside the workday, in two browsers, and without a network.
import type { Page } from "@playwright/test";
import { expect, test } from "./support/app";

const CREATE = { method: "POST", path: "/api/work-day/duels" };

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
  await expect(banner).toContainText(/Зарубы рабочего дня.*Марья Ёлкина.*4\s600.*2\s750/s);

  app.switches.deliverCheck({ employee: "Глеб Орлов", amount: 3000 });
  await Promise.all(
    [arena, workday].map((page) => expect(page.getByText("В зарубе сменился лидер: Глеб Орлов")).toBeVisible()),
  );

  await banner.getByRole("button").first().click();
  await expect(workday.locator("[data-duels-filter][aria-pressed=true]")).toContainText("Фотографы");
  await expect(workday.locator("[data-workday-duel-count]")).toHaveText("6");
});

test("a duel made on a phone without a network starts once when it is back", async ({ app }) => {
  const page = await app.open("manager", { route: "duels", phone: true });
  await page.getByRole("tab", { name: "Денежный матч" }).click();
  await page.getByLabel("Первый фотограф").waitFor();
  await page.evaluate(async (path) => {
    await globalThis.TarkelPWA?.pwaRenderActions(null);
    await globalThis.TarkelOfflineOperations?.whenReadSaved(path);
  }, "/api/work-day/duels?scope=network&date=2026-07-16&city=severogorsk&limit=300");
  await page.context().setOffline(true);
  await launchPair(page);
  await expect(page.locator("#duelsWaiting")).toContainText("Команда Арены");
  await page.context().setOffline(false);
  await expect(cardIn(page)).toContainText("Идёт сейчас", { timeout: 20_000 });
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
  const ownScripts = (scripts: string) =>
    ["arena", "workday"].filter((area) => new RegExp(`/${area}(\\.\\w{8,})?\\.js`).test(scripts));
  expect([ownScripts(arena), ownScripts(workday)]).toEqual([["arena"], ["workday"]]);
});
