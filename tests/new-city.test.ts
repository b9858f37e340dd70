// A city begins with nothing but its wizard. What the demo's cities have by their history must come about by itself here:
// rates in the city's own money, a first photographer, days that close, and a payroll that pays them.
import { expect, test } from "./support/app";
import { button, closeTheDay } from "./support/business-day";
import { openSettingsTab } from "./support/views";

const NAME = "Нино Беридзе";
const POINT = "Бульвар";

/** The takings, and what a newcomer earns of them: 30, 35 and 40 %, since the brackets begin at 180 and 360 lari. */
const DAYS = [
  { date: "2026-07-14", takings: 100, pay: 30 },
  { date: "2026-07-15", takings: 200, pay: 70 },
  { date: "2026-07-16", takings: 400, pay: 160 },
];

test.use({ actionTimeout: 20_000, serverOptions: { now: "2026-07-14T09:30:00+04:00" } });

test("a city abroad is opened from nothing, hires its first photographer, and closes and pays its first days", async ({
  app,
}) => {
  test.setTimeout(400_000);
  const page = await app.open("owner", { route: "settings" });
  const goTo = (screen: string) => page.locator(".sidebar").getByRole("link", { name: screen, exact: true }).click();

  await test.step("the wizard opens the city and leads to its rates, which are in its own money", async () => {
    await openSettingsTab(page, "Города");
    await button(page, "Добавить город").click();
    await page.locator("#cityCreateCountry").selectOption("GE");
    await page.locator("#cityCreateName").fill("Батуми");
    for (const step of ["Продолжить", "Проверить", "Создать город", "Проверь ставки"]) await button(page, step).click();
    await expect(page.locator("#cityRatesForm [name='bound-Н-0']")).toHaveValue("180");
    await page
      .locator("dialog[open]", { has: page.locator("#cityRatesForm") })
      .getByLabel("Закрыть")
      .first()
      .click();
    await page.locator("#cancelCityButton").click();
    await page.locator("#citySwitcherButton").click();
    await page.locator("#citySwitcherMenu").getByRole("option", { name: "Батуми" }).click();
  });

  await test.step("the first photographer gets a card", async () => {
    await goTo("Сотрудники");
    await page.locator("#addEmployeeButton").click();
    const card = page.locator("#employeeDialog");
    await card.locator("[name=full_name]").fill(NAME);
    await card.getByLabel("Уровень").selectOption("Н");
    await button(page, "Сохранить").click();
    await expect(page.locator("main")).toContainText(NAME);
  });

  for (const [place, { date, takings }] of DAYS.entries()) {
    await test.step(`${date} is worked and closed`, async () => {
      await app.setClock(`${date}T21:30:00+04:00`);
      if (place) await page.reload();
      await goTo("Рабочий день");
      await expect(page.locator("#businessDate")).toHaveValue(date);
      await page.locator("#planInput").fill("300");
      await page.locator("#addRowButton").click();
      const row = page.locator(".beta-row");
      await expect(row.getByLabel("План на выход")).toHaveValue("150");
      await row.locator('[data-field="employee"]').fill(NAME);
      const shift = {
        Начало: "12:00",
        Конец: "21:00",
        Точка: POINT,
        Камера: "Sony A58",
        [`${NAME}: сбор`]: String(takings),
      };
      for (const [field, value] of Object.entries(shift)) await row.getByLabel(field, { exact: true }).fill(value);
      await page.keyboard.press("Tab");
      await closeTheDay(page);
    });
  }

  await test.step("the payroll pays all three days in lari", async () => {
    await goTo("Зарплата");
    const row = page.getByRole("row").filter({ hasText: NAME });
    await expect(row).toContainText(String(DAYS.reduce((sum, { pay }) => sum + pay, 0)));
    await button(page, `Выплатить ${NAME}`).click();
    await page.getByRole("dialog").getByRole("button", { name: "Выплатить" }).click();
    await expect(row).toContainText("Выплачено");
  });
});
