/*
 * Plays a money duel between two photographers from challenge to arena, with a separate phone for
 * either side. The order matters: the challenger sends the terms, the rival confirms them, and
 * only then do both cabinets and the manager's arena show it running.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./support/app";

async function openDuels(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Открыть меню" }).click();
  await page.locator('#portalTabs [data-portal-tab="duels"]').click();
}

test("a reviewed challenge that the rival confirms runs in both cabinets and in the arena", async ({ app }) => {
  const anna = await app.open("photographer", { phone: true });
  await openDuels(anna);
  await anna.getByText("Денежные зарубы").click();
  await anna.getByLabel("Длительность").selectOption("1 час");
  await anna.locator("#portalDuelStake").fill("700");
  await anna.locator("#portalDuelsList .rival-row", { hasText: "Тимур" }).getByRole("button").click();
  const terms = anna.getByRole("dialog", { name: "Проверь денежный вызов" });
  // The s flag lets the dots cross line breaks between the terms, and \s would also accept a
  // no-break space in the sum.
  await expect(terms).toContainText(/Ты и Тимур.*60 минут.*700\s₽ с каждого/s);
  await terms.getByRole("button", { name: "Отправить вызов" }).click();
  await expect(anna.locator("[data-own-duel]")).toContainText("Твоё подтверждение принято");

  const timur = await app.open("photographer2", { phone: true });
  await openDuels(timur);
  await timur.getByRole("button", { name: "Подтвердить зарубу" }).click();
  await timur.getByRole("button", { name: "Подтвердить условия" }).click();
  await expect(timur.locator("[data-own-duel]")).toContainText("Заруба идёт");
  await expect(timur.locator("[data-portal-duel-countdown]")).toHaveText(/Осталось \d+:\d\d/);

  // Her page was drawn before the rival confirmed, so it is loaded anew.
  await anna.reload();
  // The pot is both stakes together: 700 from either side make 1 400.
  await expect(anna.locator("[data-own-duel]")).toContainText(/Заруба идёт.*1\s400\s₽/s);
  await Promise.all([anna.close(), timur.close()]);
  const manager = await app.open("manager", { route: "duels" });
  await expect(manager.locator("[data-duel-card-id]", { hasText: "Анна Ветрова" })).toContainText(
    /Ставка 700\s₽.*Тимур/s,
  );
});
