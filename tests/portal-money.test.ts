// The photographer on a phone and the manager on the workday must see the same money, to the rouble.
import type { Locator } from "@playwright/test";
import { expect, test } from "./support/app";
import { button, cardOf, openWorkday, storedDay, takingsOf } from "./support/business-day";
import { saw } from "./support/messages";

const ANNA = "Анна Ветрова";
/** What she gets for her trainee. The manager's card names the shift's own pay alone. */
const TRAINERS_SHARE = 190;

async function amountIn(place: Locator): Promise<number> {
  // Everything but digits is dropped, so "11 400 ₽" gives 11400 and text without digits gives 0. A
  // sign or a decimal mark would be lost too, so it suits whole, positive roubles.
  return Number((await place.innerText()).replace(/\D/g, ""));
}

test("a quick check on the board reaches the manager's card, whose pay is the earnings less the trainer's share", async ({
  app,
}) => {
  const manager = await openWorkday(app, "manager");
  await cardOf(manager, ANNA).locator("[data-beta-toggle]").click();
  const page = await app.open("photographer", { phone: true });
  await expect(page.locator("#homeTakings")).toHaveText(/^11\s400\s₽$/);

  await button(page, "+500").click();
  await button(page, "Пробить").click();
  await saw(page, expect.stringContaining("Чек сохранён"));
  await expect(page.locator("#homeTakings")).toHaveText(/^11\s900\s₽$/);
  await manager.bringToFront();
  await expect(takingsOf(manager, ANNA)).toHaveValue(/^11\s?900$/);
  const pay = () => amountIn(cardOf(manager, ANNA).locator('[data-computed="totalSalary"]'));
  // Both amounts are read anew on every poll, because the two pages catch up with the check
  // separately. The gap must settle at exactly 190.
  await expect.poll(async () => (await amountIn(page.locator("#homeEarned"))) - (await pay())).toBe(TRAINERS_SHARE);
});

test("issued goods are sold, their share reaches the pay card, and the closed day pays what that card promised", async ({
  app,
}) => {
  const bonus = 700;
  for (const { fields } of storedDay(app).shifts) {
    // Only a shift without an end gets one; an end that is already set stays.
    fields.end_time ||= "21:00";
    if (fields.employee_name === ANNA) fields.bonus = bonus;
  }
  const manager = await openWorkday(app, "manager");
  await cardOf(manager, ANNA).locator("[data-beta-toggle]").click();
  const frames = manager.locator(".addon-issue", { hasText: "Фоторамка" });
  await frames.getByLabel("Увеличить").click();
  // The issue must be accepted by the server before the phone opens, or its first read could miss
  // the goods.
  await expect.poll(() => app.switches.requests({ path: "/api/addon-issues" })[0]?.status).toBe(200);

  // Handed over as the page opens, these settings bring up the view with the today fields rather
  // than the board.
  const storage = { "tarkel.portal.homeBeta": "0", "tarkel.portal.homeBeta.v2": "2" };
  const page = await app.open("photographer", { phone: true, storage });
  await expect(page.locator("#todayAddon")).toContainText(/Фоторамка\s*4\sшт/);
  // Shift pay, bonus and trainer's share: 5900 + 700 + 190 = 6790 before anything is sold.
  const before = 5900 + bonus + TRAINERS_SHARE;
  await expect.poll(() => amountIn(page.locator("#todayDue"))).toBe(before);
  await button(page, "Добавить продажу").click();
  await page.locator('[data-product-id="2"] [data-addon-select]').click();
  await page.locator('[data-product-id="2"] [data-addon-qty-step="1"]').click();
  // The share is read before submitting, while the form still shows it. The sum stands beside its
  // label, so the parent element is read. A share of 100 would make due 6890.
  const due = before + (await amountIn(page.getByText("Твоя доля").locator("..")));
  await page.locator("#addonSaleSubmit").click();
  await expect.poll(() => amountIn(page.locator("#todayDue"))).toBe(due);
  await expect(page.locator("#todayAddon")).toContainText(/Фоторамка\s*2\sшт/);

  await manager.bringToFront();
  await expect(frames).toContainText("продано 2");
  // The manager's card leaves out the bonus and the trainer's share, so with that same 100 it
  // shows 6890 - 700 - 190 = 6000.
  const salary = due - bonus - TRAINERS_SHARE;
  await expect.poll(() => amountIn(cardOf(manager, ANNA).locator('[data-computed="totalSalary"]'))).toBe(salary);
  await button(manager, "Закрыть смену").click();
  await button(manager, "Да").click();
  // The statistics are opened only after the closing has reached the store, since they must show
  // the closed day.
  await expect.poll(() => storedDay(app).closedWith).toBeDefined();

  await page.bringToFront();
  await button(page, "Открыть меню").click();
  await button(page, "Статистика").click();
  const closedDay = page.locator(".stats-day", { hasText: "16 июля" });
  await expect.poll(() => amountIn(closedDay.locator(".stats-salary"))).toBe(salary);
  expect(await amountIn(closedDay.locator(".stats-payout"))).toBe(due);
});

test("the tour points at the board, which hides the classic view", async ({ app }) => {
  const page = await app.open("photographer");
  await expect(page.locator("#homeTakings")).toBeVisible();
  await button(page, "Обучение").click();
  await expect(page.getByText("Здесь твоя смена и чеки за день.")).toBeVisible();
});
