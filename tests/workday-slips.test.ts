// A pause, a typing error or a message at the wrong moment costs the operator nothing.
import type { Page } from "@playwright/test";
import { expect, test } from "./support/app";
import { button, cardOf, fieldOf, openWorkday, storedShift, takingsOf } from "./support/business-day";
import { saw, watchToasts } from "./support/messages";

const SOFYA = "Софья Лунина";

/**
 * Waits for the cover's running animations first, because a box read while it slides in would be
 * in the wrong place. A cancelled animation rejects the promise and fails the test. The answer
 * holds the start of each covered control's markup, so a failure names the control.
 */
function coveredBy(page: Page, selector: string): Promise<string[]> {
  return page.locator(selector).evaluate(async (cover) => {
    await Promise.all(cover.getAnimations().map(({ finished }) => finished));
    const { left, right, top, bottom } = cover.getBoundingClientRect();
    return [...document.querySelectorAll("a[href], button, input, #saveState, #saveState > span")]
      .filter((control) => {
        const box = control.getBoundingClientRect();
        // Boxes that only touch do not count as covered: with a control's bottom at 100 and the
        // cover's top at 100, the last comparison is false.
        return box.left < right && box.right > left && box.top < bottom && box.bottom > top;
      })
      .map((control) => control.outerHTML.slice(0, 80));
  });
}

test("lowered takings wait while they are typed, and are asked about on Enter or at a flush", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  const question = page.getByRole("dialog").filter({ hasText: "Уменьшить сбор выхода?" });
  const stored = () => storedShift(app, SOFYA).fields.revenue;
  await takingsOf(page, SOFYA).fill("2");
  await app.fastForward(1500);
  // The caret is still behind the 2, so these digits make 2500. The pause before them is long
  // enough to look like the end of typing, and it must not bring up the question.
  await page.keyboard.type("500");
  await expect.poll(stored).toBe(2500);
  await expect(question).toBeHidden();
  // Until the field is left, a sum that was sent half typed may be corrected without a reason.
  await takingsOf(page, SOFYA).blur();

  // Two ways to finish a sum: Enter, and a flush with the caret still in the field. The flush is
  // not awaited, hence void, since its promise may depend on the question that the test has yet to
  // answer.
  for (const leave of [() => page.keyboard.press("Enter"), () => page.evaluate("void flushWorkdayPending()")]) {
    await takingsOf(page, SOFYA).fill("2000");
    await app.fastForward(1200);
    await leave();
    await expect(question).toContainText("2 500 ₽ → 2 000 ₽");
    // Escape counts as stepping back. The field returns to 2500, which is also the state the
    // second round has to start from.
    await page.keyboard.press("Escape");
    await takingsOf(page, SOFYA).blur();
    await expect(takingsOf(page, SOFYA)).toHaveValue("2500");
  }
  expect(stored()).toBe(2500);
});

test("a slip in the name over checks is corrected before its question comes, and the day may be left at once", async ({
  app,
}) => {
  const page = await openWorkday(app, "manager");
  const { id } = storedShift(app, "Анна Ветрова");
  // Found by the shift's id, because the name changes twice here and a card looked up by its name
  // would be lost after the first change.
  const card = page.locator(`.beta-row[data-saved-id="${id}"]`);
  await card.locator("[data-beta-toggle]").first().click();
  await card.locator('[data-field="employee"]').fill("Кирилл Беляев");
  await page.keyboard.press("Tab");
  // Coming back by keyboard selects the text of the field, so the right name replaces the slip.
  // The question must then lead from the stored name straight to the last one typed.
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.type("Дарья Соколова");
  await page.locator(".sidebar [data-route=summary]").click();
  const question = page.getByRole("dialog").filter({ hasText: "перейдут другому фотографу?" });
  await expect(question).toContainText("Анна Ветрова → Дарья Соколова");
  await button(page, "Да, перейдут").click();
  await expect(page).toHaveURL(/#summary/);
  // The id is the same as before, so the shift has changed hands in place and was not entered
  // anew.
  expect(storedShift(app, "Дарья Соколова").id).toBe(id);
});

test("whose checks they are is asked before the closing names its people", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  await cardOf(page, "Анна Ветрова").locator("[data-beta-toggle]").first().click();
  await page.locator('.open [data-field="employee"]').fill("Кирилл Беляев");
  await page.locator("#closeShiftButton").click();
  // One locator serves both dialogs in turn. The transfer has to be answered first, so that the
  // closing dialog after it can list the new name.
  const question = page.getByRole("dialog");
  await expect(question).toContainText("Анна Ветрова → Кирилл Беляев");
  await button(page, "Да, перейдут").click();
  await expect(question).toContainText(/Закрыть смену.*Кирилл Беляев 18:31/s);
});

test("whoever closes the day may take their time over whose checks they are", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  await cardOf(page, "Анна Ветрова").locator("[data-beta-toggle]").first().click();
  await fieldOf(page, "Анна Ветрова", "employee").fill("Дарья");
  // Who is called so takes longer to learn than the press.
  app.switches.delay({ path: "/api/employees" }, 500);
  await button(page, "Закрыть смену").click();
  await expect(page.getByRole("dialog")).toContainText("Анна Ветрова → Дарья Соколова");
  // Half a minute passes with the question open. The press on closing must outlast it and go on to
  // its own dialog once the answer is given.
  await app.fastForward(30_000);
  await button(page, "Да, перейдут").click();
  await expect(page.getByRole("dialog")).toContainText("Закрыть смену за 16.07 чт?");
});

test("takings that cannot be saved stay out of the figures, and closing the day leads to them", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  const turnover = page.locator(".beta-hero .figure-hero");
  const before = await turnover.innerText();
  // Three kinds of bad sum: a Cyrillic letter in place of a zero, a sum below 0, and one more than
  // the limit of 100 000 000. After each, the turnover must read as it did before.
  for (const typed of ["5о00", "-100", "100000001"]) {
    await takingsOf(page, SOFYA).fill(typed);
    await expect(takingsOf(page, SOFYA)).toHaveAttribute("aria-invalid", "true");
    await expect(turnover).toHaveText(before);
  }
  await expect(cardOf(page, SOFYA)).toContainText("Сбор может быть от 0 до 100 000 000");
  await page.locator("#closeShiftButton").click();
  await saw(page, `Исправь сумму в выходе №5 (${SOFYA}) и повтори закрытие`);
  await expect(takingsOf(page, SOFYA)).toBeFocused();
});

test("an impossible start of a period is named and loads nothing", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  await page.locator("#rangeToggle").click();
  // The first view of the period has to be there before the date is spoiled, as it makes the one
  // request counted at the end. 31 February must not add a second.
  await expect(page.locator("#rangeViewMeta")).toContainText("сбор");
  await page.locator(".range-date .rudate-edit").first().fill("31.02.2026");
  await button(page, "Показать период").click();
  await saw(page, "Укажите существующую дату: дд.мм.гггг");
  expect(app.switches.requests({ path: /^\/api\/work-day\/range/ })).toHaveLength(1);
});

/** Runs in the page. A removal stays in the database as a record without a text. */
function draftsInDatabase(): Promise<string[]> {
  return new Promise((resolve) => {
    const opening = indexedDB.open("tarkel-durable-records-v1");
    opening.onsuccess = () => {
      const all = opening.result.transaction("records").objectStore("records").getAll();
      all.onsuccess = () => resolve(all.result.filter(({ text }) => text !== null).map(({ key }) => key));
    };
  });
}

test("signing out takes the confirmed drafts and leaves the unsent one", async ({ app }) => {
  const unsent = "tarkel-operations:7:severogorsk:2026-07-01";
  // An earlier day with a row marked as unsent, put into storage for the page to find. With the
  // draft of the opened day it makes the two that are waited for below.
  const storage = { [unsent]: JSON.stringify({ rows: [{ _unsynced: true }], savedAt: 1 }) };
  const page = await openWorkday(app, "manager", { storage });
  const drafts = () => page.evaluate(() => Object.keys(localStorage).filter((key) => /:\d{4}-\d\d-\d\d$/.test(key)));
  await expect.poll(drafts).toHaveLength(2);
  // A read that is under way meets the ended session.
  app.expectError(/401/);
  await page.locator("#profileButton").click();
  await page.getByRole("menuitem", { name: "Выйти" }).click();
  await page.waitForURL(/\/login/);
  expect(await drafts()).toEqual([unsent]);
  // The drafts are kept in the database as well as in localStorage, so both places must have let
  // go of the confirmed one. The function is run inside the page and can use nothing from this
  // module.
  await expect.poll(() => page.evaluate(draftsInDatabase)).toEqual([unsent]);
});

for (const phone of [false, true]) {
  test(`a toast covers no control, and news waits for an error${phone ? ", on a phone" : ""}`, async ({ app }) => {
    const page = await openWorkday(app, "manager", { phone });
    // A message looks for its place once, so the controls that come after the day must be there.
    await expect(page.locator("[data-weather-refresh]")).toBeVisible();
    await expect(page.getByRole("button", { name: /Изменить/ }).first()).toBeVisible();
    await page.clock.pauseAt(app.world.now() + 5000);
    const error = "Не удалось сохранить выход: сервер не ответил за 20 секунд";
    app.switches.refuse({ path: /^\/api\/work-day\/shift$/ }, 422, { ok: false, error });
    await takingsOf(page, SOFYA).fill("5000");
    await page.clock.runFor(1000);
    await expect(page.locator("#toast")).toContainText(error);
    // The news arrives while the error is showing. After 400 ms the error must still stand, and
    // 5000 ms later the news has its place, so it waited and was not dropped.
    await page.evaluate(`showToast("Анна: чек 500 ₽", "news")`);
    await page.clock.runFor(400);
    expect(await coveredBy(page, "#toast")).toEqual([]);
    await expect(page.locator("#toast")).toContainText("Не удалось сохранить выход");
    await page.clock.runFor(5000);
    await expect(page.locator("#toast")).toHaveText("Анна: чек 500 ₽");
  });
}

test("on a phone no colleague covers the page, and a new card opens at its first field", async ({ app }) => {
  await openWorkday(app, "admin");
  const page = await openWorkday(app, "manager", { phone: true });
  await expect(page.locator("#presenceStack:not([hidden])")).toBeHidden();
  await page.locator("#contextFab").click();
  await page.getByRole("menuitem", { name: "Выход в смену" }).click();
  const card = page.locator(".beta-row", { has: page.locator('[data-field="employee"]:focus') });
  await expect(card.locator(".workday-name")).toBeInViewport();
  // The smallest top speaks for the whole card: if the highest input begins more than 56 px down,
  // so do the others.
  const tops = await card.locator("input").evaluateAll((all) => all.map((one) => one.getBoundingClientRect().top));
  expect(Math.min(...tops)).toBeGreaterThan(56);
});

test("a photographer's own check names them once", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  const toasts = await watchToasts(page);
  // The feed's first read only places its cursor.
  await page.waitForResponse(/presence\/changes/);
  app.switches.deliverCheck({ employee: SOFYA, amount: 500 });
  await toasts.saw(`${SOFYA}: чек 500 ₽`);
});
