/*
 * Enters expenses through the form and checks that they reach the right figures and the right
 * city. The summary is watched in a second tab that is never reloaded, so its numbers have to
 * follow by themselves. `saveThousand` fills in whichever form is open and `figuresOf` reads the
 * row of `DATE`, so both work on the same day. City tests look at the form's title or the server's
 * records.
 */
import type { Page } from "@playwright/test";
import { expensesOf } from "../server/expenses/records";
import { seededFile } from "../server/seed/files";
import { expect, test } from "./support/app";
import { saw } from "./support/messages";

const DATE = "2026-07-10";

/**
 * Returns net, admin and transfer in this order. Everything but digits is dropped, so "12 345 ₽"
 * becomes 12345; it suits whole amounts that are not negative.
 */
async function figuresOf(summary: Page): Promise<number[]> {
  const cells = ["net", "admin", "transfer"].map((column) =>
    summary.locator(`#summaryTable tr[data-date="${DATE}"] [data-col="${column}"]`).innerText(),
  );
  return (await Promise.all(cells)).map((text) => Number(text.replace(/\D/g, "")));
}

async function saveThousand(page: Page): Promise<void> {
  await page.locator('#expenseForm [name="amount"]').fill("1000");
  // Setting a value by script raises no event, so the change is announced by hand for the form to
  // take notice of the date.
  await page.locator("#expenseDate").evaluate((field: HTMLInputElement, date) => {
    field.value = date;
    field.dispatchEvent(new Event("change", { bubbles: true }));
  }, DATE);
  await page.locator('#expenseForm [type="submit"]').click();
  await expect(page.locator("#expenseDialog")).toBeHidden();
}

test("an expense lowers the net and the shares in the summary's tab, advertising only the transfer", async ({
  app,
}) => {
  const page = await app.open("manager", { route: "today" });
  const summary = await app.openTab(page, "summary");
  const [net = 0, share = 0] = await figuresOf(summary);

  // The summary's tab was opened last, and the palette is wanted in the first one.
  await page.bringToFront();
  await page.keyboard.press("Control+k");
  await page.keyboard.type("Новый расход");
  await page.locator(".cmdk-item", { hasText: "Новый расход" }).click();
  await expect(page.locator("#expenseDialog")).toBeVisible();
  const { name, type, content } = seededFile("picture", 1, "Чек", DATE);
  // The wait for the chooser starts together with the click, as the event could otherwise pass
  // before anyone listens.
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), page.locator("#expenseAttachBtn").click()]);
  await chooser.setFiles({ name, mimeType: type, buffer: Buffer.from(content) });
  await saveThousand(page);
  await saw(page, "Расход добавлен на 10.07.2026 · 1 файл");
  await expect(page.locator(`.finb-card.is-pend:has(time[datetime="${DATE}"]) .exp-files`)).toHaveText("1");
  // Polled until the first expense has arrived; only then are the other two figures read, as the
  // base for the second expense.
  await expect.poll(async () => (await figuresOf(summary))[0]).toBe(net - 1000);
  const [, lowerShare = 0, transfer = 0] = await figuresOf(summary);
  expect(lowerShare).toBeLessThan(share);

  // Switching the kind changes the address but must add no step to the history, so that Back does
  // not go through the kinds.
  const entries = await page.evaluate(() => history.length);
  await page.locator('[data-finb-kind="ad"]').click();
  await expect(page).toHaveURL(/#finance-ad$/);
  expect(await page.evaluate(() => history.length)).toBe(entries);
  await page.locator("#financeAdd").click();
  await saveThousand(page);
  // The second thousand comes off the transfer alone: the net stays 1000 below its start, not
  // 2000, and the share does not move again.
  await expect.poll(() => figuresOf(summary)).toEqual([net - 1000, lowerShare, transfer - 1000]);
});

test("«+» in «Регион» opens the expense of the unfolded city, in its money, and names it", async ({ app }) => {
  const page = await app.open("regional2", { route: "regional", phone: true });
  await page.locator("[data-reg-view=workday]").click();
  await page.locator("[data-reg-workday-city=aksai] .region-day-fold summary").click();
  await page.locator("#contextFab").click();
  await page.locator("[data-quick-create=expense]").click();
  const form = page.locator("#expenseForm");
  await expect(form.locator("#expenseDialogKind")).toHaveText("Расход · Аксай");
  await expect(form.locator("#expenseCurrency")).toHaveText("₸");
  await form.locator("[name=amount]").fill("6001");
  await form.locator("[type=submit]").click();
  await saw(page, "Расход добавлен на 16.07.2026 · Аксай");
  // An amount as odd as 6001 marks the new record, so all cities can be searched to show that one
  // alone received it.
  const cities = app.world.cities.filter((city) => expensesOf(city).some(({ amount }) => amount === 6001));
  expect(cities.map(({ code }) => code)).toEqual(["aksai"]);
});

test("«+» in «Регион» follows the card in view until another city is chosen in the top bar", async ({ app }) => {
  const page = await app.open("regional", { route: "regional" });
  await page.locator("[data-reg-view=workday]").click();
  await page.locator("[data-reg-workday-city=primorsk]").evaluate((card) => card.scrollIntoView());
  async function expectExpenseOf(city: string): Promise<void> {
    await page.locator("#contextFab").click();
    await page.locator("[data-quick-create=expense]").click();
    await expect(page.locator("#expenseDialogKind")).toHaveText(`Расход · ${city}`);
    // Closes the form unsaved, so that the next call can reach the «+» again.
    await page.keyboard.press("Escape");
  }
  await expectExpenseOf("Приморск");
  await page.locator("#citySwitcherButton").click();
  await page.locator("#citySwitcherMenu").getByRole("option", { name: "Заречье" }).click();
  await expectExpenseOf("Заречье");
});
