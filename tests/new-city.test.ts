// A city begins with nothing but its wizard. What the demo's cities have by their history must come about by itself here:
// rates in the city's own money, goods, a first photographer with a login, days that close, and a payroll that pays them.
// Its currency has no sign, and its sums are as long as any.
import { formatNumber } from "../lib/domain/money";
import { expect, test } from "./support/app";
import { button, closeTheDay } from "./support/business-day";
import { openSettingsTab } from "./support/views";

/**
 * The wizard gets this name, and the switcher's option and the group of a product's terms are
 * found by it later.
 */
const CITY = "Самарканд";
const NAME = "Дилноза Каримова";
const POINT = "Регистан";
/**
 * The owner gives the first password with the login. The photographer types it twice, to sign in
 * and as the current one when replacing it with the second.
 */
const FIRST_PASSWORD = "first-word-1";
const OWN_PASSWORD = "own-word-2";

/** The takings, and what a newcomer earns of them: 30, 35 and 40 %, since the brackets begin at 900 000 and 1 800 000. */
const DAYS = [
  { date: "2026-07-14", takings: 500_000, pay: 150_000 },
  { date: "2026-07-15", takings: 1_000_000, pay: 350_000 },
  { date: "2026-07-16", takings: 2_000_000, pay: 800_000 },
];

/**
 * The commission is typed nowhere. It is what the payroll has to add by itself for the one piece
 * that is sold.
 */
const GOODS = { name: "Магнит с Регистаном", price: 60_000, commission: 24_000 };

// The server's clock starts on the morning of the first of the days, in the offset that the later
// times use too.
test.use({ actionTimeout: 20_000, serverOptions: { now: "2026-07-14T10:30:00+05:00" } });

test("a city abroad is opened from nothing, hires its first photographer, and closes and pays its first days", async ({
  app,
}) => {
  test.setTimeout(400_000);
  const page = await app.open("owner", { route: "settings" });
  const goTo = (screen: string) => page.locator(".sidebar").getByRole("link", { name: screen, exact: true }).click();

  await test.step("the wizard opens the city and leads to its rates, which are in its own money", async () => {
    await openSettingsTab(page, "Города");
    await button(page, "Добавить город").click();
    await page.locator("#cityCreateCountry").selectOption("UZ");
    await page.locator("#cityCreateName").fill(CITY);
    // Each button appears through the press before it, so the order is fixed. The last one leads
    // from the finished city to its rates.
    for (const step of ["Продолжить", "Проверить", "Создать город", "Проверь ставки"]) await button(page, step).click();
    // The first bracket ends where the takings above expect it: 500 000 stays below it, 1 000 000
    // is beyond.
    await expect(page.locator("#cityRatesForm [name='bound-Н-0']")).toHaveValue("900000");
    await page
      .locator("dialog[open]", { has: page.locator("#cityRatesForm") })
      .getByLabel("Закрыть")
      .first()
      .click();
    // The city exists by now, so leaving the wizard does not take it back: the switcher offers it
    // next.
    await page.locator("#cancelCityButton").click();
    await page.locator("#citySwitcherButton").click();
    // All later steps work in the city that is chosen here.
    await page.locator("#citySwitcherMenu").getByRole("option", { name: CITY }).click();
  });

  await test.step("a new product says where it will be sold, and is sold here on the city's own terms", async () => {
    await openSettingsTab(page, "Допродажи");
    await button(page, "Новый товар").click();
    const places = page.locator("#addonProductPlaces");
    await expect(places).toContainText(`${CITY} выключен`);
    // These sums are in roubles and hold for the product in general. The city's terms below are
    // separate: 60 000 as its price, not 400.
    const sums = { Себестоимость: 60, "Рекомендованная цена": 400, "Предупреждать ниже": 300 };
    await page.getByLabel("Название", { exact: true }).fill(GOODS.name);
    for (const [name, sum] of Object.entries(sums)) await page.getByLabel(`${name}, ₽`).fill(String(sum));
    const terms = page.locator("#addonProductCities").getByRole("group", { name: CITY });
    // Ticking the city is what takes it off the list of places where the product is switched off.
    await terms.getByRole("checkbox").check();
    await expect(places).not.toContainText(CITY);
    for (const [name, sum] of Object.entries({ "Себест.": 9000, Цена: GOODS.price, Алерт: 45_000 }))
      await terms.getByLabel(name).fill(String(sum));
    await button(page, "Сохранить товар").click();
    await expect(page.locator("#addonProductsList")).toContainText(GOODS.name);
  });

  await test.step("the first photographer gets a card", async () => {
    await goTo("Сотрудники");
    await page.locator("#addEmployeeButton").click();
    const card = page.locator("#employeeDialog");
    await card.locator("[name=full_name]").fill(NAME);
    await card.getByLabel("Уровень").selectOption("N");
    await button(page, "Сохранить").click();
    await expect(page.locator("main")).toContainText(NAME);
  });

  await test.step("the card says that there is no login yet, and leads to where it is given", async () => {
    // The locator names no person. It works because the city has a single employee; with a second
    // one Playwright would refuse the click as ambiguous.
    await page.locator("[data-team-action=edit]").click();
    const card = page.locator("#employeeDialog");
    await expect(card).toContainText("Входа ещё нет");
    await expect(button(page, "Закрыть доступ")).toBeHidden();
    await card.getByRole("button", { name: "Дать логин" }).click();
    const dialog = page.locator("#securityOfflineDialog");
    await dialog.getByLabel("Логин", { exact: true }).fill("dilnoza");
    await dialog.getByLabel("Новый пароль").fill(FIRST_PASSWORD);
    await button(page, "Сохранить предложение").click();
    // The sale later signs in with this login, so the step waits for the server's word and not
    // just for the press.
    await expect(dialog).toContainText("Подтверждено сервером");
    await dialog.getByRole("button", { name: "Закрыть" }).click();
  });

  // Raises the goods' number on the owner's page, then signs in as the photographer on a separate
  // phone and sells one piece there. It can run only once, since the first password is replaced on
  // the way. It needs the owner's page on the workday.
  async function sellOne(): Promise<void> {
    await button(page, `Увеличить: ${GOODS.name}`).click();
    // No login is passed, because this person signs in by hand through the form.
    const phone = await app.device(undefined, { phone: true });
    await phone.goto("/login");
    await phone.getByLabel("Логин").fill("dilnoza");
    await phone.getByLabel("Пароль", { exact: true }).fill(FIRST_PASSWORD);
    await phone.getByRole("button", { name: "Войти", exact: true }).click();
    await phone.getByLabel("Текущий пароль").fill(FIRST_PASSWORD);
    await phone.getByLabel("Новый пароль", { exact: true }).fill(OWN_PASSWORD);
    await phone.getByLabel("Повтори новый пароль").fill(OWN_PASSWORD);
    await phone.getByRole("button", { name: "Сменить пароль" }).click();
    await app.booted(phone);
    await phone.locator("[data-addon-open]:visible").first().click();
    await phone.locator("#addonSaleDialog").getByRole("button", { name: GOODS.name }).first().click();
    await phone.locator("#addonSaleSubmit").click();
    await expect(phone.locator("#addonSaleDialog")).toBeHidden();
    await phone.context().close();
  }

  for (const [place, { date, takings }] of DAYS.entries()) {
    await test.step(`${date} is worked and closed`, async () => {
      // Half past nine in the evening is after the shift's end at 21:00, so the day can be worked
      // and closed in one go.
      await app.setClock(`${date}T21:30:00+05:00`);
      // The first day has index 0 and goes without a reload. On the later ones the page still
      // stands on the day before.
      if (place) await page.reload();
      await goTo("Рабочий день");
      await expect(page.locator("#businessDate")).toHaveValue(date);
      await page.locator("#planInput").fill("1500000");
      await page.locator("#addRowButton").click();
      const row = page.locator(".beta-row");
      // This value comes with the row and is not typed: half of the day's plan of 1 500 000.
      await expect(row.getByLabel("План на выход")).toHaveValue("750000");
      // The name goes in before the other fields, as the label of the takings is made of it and is
      // looked up below.
      await row.locator('[data-field="employee"]').fill(NAME);
      const shift = {
        Начало: "12:00",
        Конец: "21:00",
        Точка: POINT,
        Камера: "Sony A58",
        [`${NAME}: сбор`]: String(takings),
      };
      for (const [field, value] of Object.entries(shift)) await row.getByLabel(field, { exact: true }).fill(value);
      // Leaves the last field, so that the takings are entered before the sale or the closing
      // begins.
      await page.keyboard.press("Tab");
      // The sale falls on the first day and must come before that day is closed.
      if (!place) await sellOne();
      await closeTheDay(page);
    });
  }

  await test.step("the payroll pays all three days and the sale in sums", async () => {
    await goTo("Зарплата");
    const row = page.getByRole("row").filter({ hasText: NAME });
    // The sum starts from the commission: 24 000 + 150 000 + 350 000 + 800 000 = 1 324 000. It is
    // formatted by the app's own function, so the separators agree.
    await expect(row).toContainText(formatNumber(DAYS.reduce((sum, { pay }) => sum + pay, GOODS.commission)));
    await button(page, `Выплатить ${NAME}`).click();
    await page.getByRole("dialog").getByRole("button", { name: "Выплатить" }).click();
    await expect(row).toContainText("Выплачено");
  });
});
