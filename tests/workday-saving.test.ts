// What is typed into the workday reaches the server once, or visibly waits on the device.
import type { Page } from "@playwright/test";
import { liveShifts } from "../server/workday/records";
import { type App, expect, TEST_DATE, test } from "./support/app";
import {
  answer,
  button,
  cardOf,
  openWorkday,
  storedDay,
  storedShift,
  takingsOf,
  untilDayIsSaved,
} from "./support/business-day";
import { watchToasts } from "./support/messages";
import { startStopwatch } from "./support/stopwatch";

const VERA = "Вера Зимина";
const DANIYAR = "Данияр Касымов";
const KIRILL = "Кирилл Беляев";

/**
 * The question mark has to follow the path directly, so this picks the read of a day and leaves
 * out /api/work-day/shift.
 */
const DAY_READ = { method: "GET", path: /^\/api\/work-day\?/ };
const SHIFT_SAVE = { method: "POST", path: "/api/work-day/shift" };
const SLOW = { timeout: 40_000 };

const badge = (page: Page) => page.locator("#saveState");
/**
 * Gives a list and not a sum, because its length matters too. A shift saved twice reads [5000,
 * 5000] and fails against [5000], and a name with no live shift reads [].
 */
const storedTakings = (app: App, name: string) =>
  liveShifts(storedDay(app))
    .filter(({ fields }) => fields.employee_name === name)
    .map(({ fields }) => fields.revenue);

/**
 * The name goes to whatever holds the focus, so the helper waits until the caret is in the new
 * card's employee field. The takings field is then looked up by that name, which is why the name
 * comes first.
 */
async function addShift(page: Page, name: string, takings: string): Promise<void> {
  await page.locator("#addRowButton").click();
  await expect(page.locator('[data-field="employee"]:focus')).toBeVisible();
  await page.keyboard.type(name);
  await takingsOf(page, name).fill(takings);
}

async function giveReason(page: Page, reason: string): Promise<void> {
  await page.getByRole("dialog").getByRole("textbox").fill(reason);
  await button(page, "Уменьшить сбор").click();
}

/**
 * The sums come back as the text that was typed, so compare with "9000" and not 9000. Keys of
 * another kind give an empty list, which flatMap drops.
 */
function recoveryCopies(page: Page): Promise<string[]> {
  return page.evaluate(() =>
    Object.entries(localStorage).flatMap(([key, text]) =>
      key.includes(":conflict:") ? JSON.parse(text).row.revenue : [],
    ),
  );
}

test("a new card is saved once, survives a reload and reaches a colleague within 5 s", async ({ app }) => {
  const [page, colleague] = await Promise.all([openWorkday(app, "manager"), openWorkday(app, "admin")]);
  const stopwatch = await startStopwatch(colleague);
  await addShift(page, KIRILL, "5000");
  await expect(badge(page)).toHaveText("Сохранено · видно всем");
  await expect.poll(() => storedTakings(app, KIRILL)).toEqual([5000]);
  await stopwatch.expectWithin(5000, () => takingsOf(colleague, KIRILL).isVisible());
  await expect(takingsOf(colleague, KIRILL)).toHaveValue("5000");
  await page.reload();
  await expect(takingsOf(page, KIRILL)).toHaveValue("5000", SLOW);
  // The field alone could be filled from the device. This second look at the records shows that
  // the reload has not sent the card again as another shift.
  expect(storedTakings(app, KIRILL)).toEqual([5000]);
  expect(storedShift(app, KIRILL).fields.employee_id).not.toBe("");
});

test("of two versions of a row the person chooses, and their own is never lost", async ({ app }) => {
  app.expectError(/409/);
  const [first, page] = await Promise.all([openWorkday(app, "manager"), openWorkday(app, "admin")]);
  // Only the admin's reads are held. That page cannot learn of the 6000, so its 7000 is sent
  // against a version already out of date, and this brings the 409.
  const held = app.switches.hold({ ...DAY_READ, login: "admin" });
  await takingsOf(first, VERA).fill("6000");
  await takingsOf(first, VERA).blur();
  await expect.poll(() => storedTakings(app, VERA)).toEqual([6000]);
  await takingsOf(page, VERA).fill("7000");
  await expect(badge(page)).toHaveText("⚠ НЕ сохранено в базу");
  // The reload comes while the day is still held back, so the 7000 has to live through it on the
  // device. The server's 6000 meets it only after the release.
  await page.reload();
  held.off();
  await expect(cardOf(page, VERA)).toContainText(/Сбор изменил коллега. На сервере 6\s000.*у тебя 7\s000/, SLOW);
  await expect(takingsOf(page, VERA)).toHaveValue("7000");
  await answer(page, VERA, "Оставить мой сбор");
  await expect.poll(() => storedTakings(app, VERA)).toEqual([7000]);
  await expect(badge(page)).toHaveText(/Сохранено|Загружено/);

  // The first page must have taken over 7000 before it types 8000. Otherwise its own save would
  // rest on 6000 and run into the conflict meant for the other page.
  await expect(takingsOf(first, VERA)).toHaveValue("7000");
  const heldAgain = app.switches.hold({ ...DAY_READ, login: "admin" });
  await takingsOf(first, VERA).fill("8000");
  await expect.poll(() => storedTakings(app, VERA)).toEqual([8000]);
  await takingsOf(page, VERA).fill("9000");
  await expect(badge(page)).toHaveText("⚠ НЕ сохранено в базу");
  heldAgain.off();
  await answer(page, VERA, /Взять 8\s000/);
  await expect(takingsOf(page, VERA)).toHaveValue("8000");
  await expect(badge(page)).toHaveText("Загружено из базы");
  // Taking the colleague's 8000 gives up 9000 as the value of the row, but the typed sum must
  // remain on the device as a recovery copy.
  expect(await recoveryCopies(page)).toContain("9000");
  expect(storedTakings(app, VERA)).toEqual([8000]);
});

test("a press on its way to the next sum answers no question that has just come there, nor does the Enter after it", async ({
  app,
}) => {
  app.expectError(/409/);
  const page = await openWorkday(app, "manager");
  // Measured before the question exists. Its arrival may move the rows, and the later click has to
  // land where the operator was aiming, so the box must not be asked for again after that.
  const next = await takingsOf(page, "Софья Лунина").boundingBox();
  if (!next) throw new Error("no next sum");
  await takingsOf(page, "Глеб Орлов").fill("28000");
  app.switches.deliverCheck({ employee: "Глеб Орлов", amount: 150 });
  await page.clock.pauseAt(app.world.now() + 500);
  const choice = cardOf(page, "Глеб Орлов").getByRole("button", { name: /^Да, сбор/ });
  // Page time moves only by these 50 ms steps, and the loop ends at the first step that shows the
  // button. The click therefore follows the question sooner than a person could have read it.
  await expect(async () => {
    await page.clock.runFor(50);
    expect(await choice.count()).toBe(1);
  }).toPass({ intervals: [20] });
  await page.mouse.click(next.x + next.width / 2, next.y + next.height / 2);
  await page.keyboard.type("29000");
  await page.keyboard.press("Enter");
  await page.clock.runFor(1000);
  await expect(choice).toBeVisible();
  await expect(takingsOf(page, "Глеб Орлов")).toHaveValue("28000");
});

test("a check that arrives between two digits is named with both sums, and one press sends the typed one", async ({
  app,
}) => {
  app.expectError(/409/);
  const page = await openWorkday(app, "manager");
  await takingsOf(page, VERA).click();
  await page.keyboard.type("56");
  // The first two digits are saved as a sum of their own, 56, before the reads are held. The check
  // then changes the row unseen, so the next save, 5600, starts from an old version and is
  // refused.
  await expect.poll(() => storedTakings(app, VERA)).toEqual([56]);
  await expect(badge(page)).toHaveText(/Сохранено/);
  const held = app.switches.hold(DAY_READ);
  app.switches.deliverCheck({ employee: VERA, amount: 150 });
  await page.keyboard.type("00");
  await expect(badge(page)).toHaveText("⚠ НЕ сохранено в базу");
  held.off();
  await expect(cardOf(page, VERA)).toContainText(/Пришёл чек на 150\s₽. Он уже в твоих 5\s600\s₽\?/, SLOW);
  // The question has left the caret in the field: one more digit makes 56 000, and the wording has
  // to follow it before it is answered.
  await page.keyboard.type("0");
  await expect(cardOf(page, VERA)).toContainText(/в твоих 56\s000\s₽/, SLOW);
  await answer(page, VERA, /Да, сбор 56\s000\s₽/);
  // The answer says that the 150 is already inside the typed sum, so 56 000 is stored and not 56
  // 150.
  await expect.poll(() => storedTakings(app, VERA)).toEqual([56_000]);
});

test("without a network the value stays and the card says so; afterwards it is saved untouched, once", async ({
  app,
}) => {
  const page = await openWorkday(app, "manager");
  await untilDayIsSaved(page);
  await takingsOf(page, VERA).click();
  await page.context().setOffline(true);
  await page.keyboard.type("4250");
  await expect(cardOf(page, VERA)).toContainText("Сохранено на устройстве — ждёт подтверждения сервера", SLOW);
  await expect(takingsOf(page, VERA)).toBeFocused();

  await page.context().setOffline(false);
  await expect(cardOf(page, VERA)).not.toContainText("на устройстве", SLOW);
  await expect(takingsOf(page, VERA)).toHaveValue("4250");
  expect(storedTakings(app, VERA)).toEqual([4250]);
  // A repeated save of 4250 would leave the same [4250] behind, so the list cannot show it.
  // Counting the requests does.
  expect(app.switches.requests(SHIFT_SAVE)).toHaveLength(1);
});

test("a reload right after typing shows the row before the server answers, and then saves it", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  // Neither the ordinary save nor the last one of the leaving page gets through.
  const cut = app.switches.cut(SHIFT_SAVE);
  await addShift(page, KIRILL, "5000");
  // With the reads held and the saves cut, the 5000 on the reloaded page can only be the copy on
  // the device. The empty list below confirms that the server has no such shift yet.
  const held = app.switches.hold(DAY_READ);
  await page.reload();
  await expect(takingsOf(page, KIRILL)).toHaveValue("5000", SLOW);
  await expect(takingsOf(page, KIRILL)).toBeVisible();
  expect(storedTakings(app, KIRILL)).toEqual([]);
  cut.off();
  held.off();
  await expect.poll(() => storedTakings(app, KIRILL), SLOW).toEqual([5000]);
});

test("a row typed just before a reload is on the server within 10 s", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  const stopwatch = await startStopwatch(page);
  const cut = app.switches.cut(SHIFT_SAVE);
  await takingsOf(page, VERA).fill("5000");
  await page.reload();
  // Saves are let through only after the reload, so the 5000 has to be sent by the reopened page
  // and not by the one that was left.
  cut.off();
  await stopwatch.expectWithin(10_000, () => storedTakings(app, VERA)[0] === 5000);
});

test("edits left unsent in the evening are named the next morning, and go out once their day is opened", async ({
  app,
}) => {
  const page = await openWorkday(app, "manager");
  const cut = app.switches.cut(SHIFT_SAVE);
  await takingsOf(page, VERA).fill("5000");
  // The blank page ends the workday page while its save is still cut. Fifteen hours then carry the
  // clock from the 16th to the 17th, and going back is the path on which a browser may refill old
  // form fields.
  await page.goto("about:blank");
  await app.fastForward(15 * 60 * 60 * 1000);
  await page.goBack();
  await expect(page.getByRole("dialog")).toContainText("Северогорск · 16 июля 2026", SLOW);
  // The browser must not restore the evening's date into the field of another day.
  await expect(page.locator("#businessDate")).toHaveValue("2026-07-17");
  cut.off();
  await button(page, "Понятно").click();
  await page.locator("#businessDate").fill(TEST_DATE);
  await expect.poll(() => storedTakings(app, VERA), SLOW).toEqual([5000]);
});

test("typing over takings to which a check has come under the caret asks whether it is in the new sum", async ({
  app,
}) => {
  app.expectError(/409/);
  const page = await openWorkday(app, "manager");
  // Whoever has left the field and come back has seen the first check.
  for (const [amount, shown] of [
    [900, /^900/],
    [600, /^1\s500/],
  ] as const) {
    // Leaving and returning marks the sum as seen. The second round does this with 900 on the
    // card, and the 600 then arrives under the caret and makes 1 500.
    await takingsOf(page, VERA).blur();
    await takingsOf(page, VERA).click();
    app.switches.deliverCheck({ employee: VERA, amount });
    await expect(cardOf(page, VERA).locator(".rev-shown")).toHaveText(shown, SLOW);
  }
  await page.keyboard.type("5000");
  // Only the check that came unseen is in question, so the offer is 5000 + 600 = 5 600. Adding the
  // seen 900 as well would give 6 500.
  await answer(page, VERA, /Нет, вместе 5\s600/);
  await expect.poll(() => storedTakings(app, VERA)).toEqual([5600]);
});

test.describe("lowering saved takings", () => {
  test.beforeEach(({ app }) => {
    // Written into the stored records before a page is opened, so 5000 counts as saved takings
    // from the first read and a lower sum is a reduction.
    for (const name of [VERA, DANIYAR]) storedShift(app, name).fields.revenue = 5000;
  });

  test("needs a real reason, and stepping back brings the sum back", async ({ app }) => {
    const page = await openWorkday(app, "manager");
    await takingsOf(page, VERA).fill("3000");
    await page.keyboard.press("Enter");
    await expect(page.getByRole("dialog")).toContainText("Уменьшить сбор выхода?");
    await giveReason(page, "ок");
    await expect(page.locator("#toast", { hasText: "Укажи причину изменения" })).toBeVisible();
    await button(page, "Отмена").click();
    await expect(takingsOf(page, VERA)).toHaveValue("5000");
    await takingsOf(page, VERA).blur();
    await expect(badge(page)).toHaveText(/Сохранено|Загружено/);
    expect(storedTakings(app, VERA)).toEqual([5000]);
  });

  test("in two rows together asks twice and saves both", async ({ app }) => {
    const page = await openWorkday(app, "manager");
    // With the page's timers at rest, both sums can be entered before either save is due.
    // Otherwise the first question could open and stand in the way of the second row.
    await page.clock.pauseAt(app.world.now() + 5000);
    await takingsOf(page, VERA).fill("3000");
    await takingsOf(page, DANIYAR).fill("2000");
    // A sum with the caret in it is still being typed, and is not asked about.
    await takingsOf(page, DANIYAR).blur();
    await page.clock.resume();
    for (const amount of [/→ 3\s000/, /→ 2\s000/]) {
      await expect(page.getByRole("dialog")).toContainText(amount);
      await giveReason(page, "пересчитали кассу");
    }
    await expect.poll(() => [VERA, DANIYAR].flatMap((name) => storedTakings(app, name))).toEqual([3000, 2000]);
  });
});

test("the city is not switched while saves are refused", async ({ app }) => {
  const page = await openWorkday(app, "admin");
  const toasts = await watchToasts(page);
  const refusal = app.switches.refuse(SHIFT_SAVE);
  const switchCity = async () => {
    await page.locator("#citySwitcherButton").click();
    await page.locator('#citySwitcherMenu [data-city="primorsk"]').click();
  };
  await takingsOf(page, VERA).fill("900");
  // The press must lead to a message and not to another city. The same press works below once
  // saves are accepted again, so the refusal is what held it back.
  await switchCity();
  await toasts.saw(expect.stringContaining("Город не переключён"));
  await expect(takingsOf(page, VERA)).toHaveValue("900");

  refusal.off();
  await switchCity();
  await expect(page.locator("#citySwitcherLabel")).toContainText("Приморск");
  expect(storedTakings(app, VERA)).toEqual([900]);
});

test("a plan that a colleague changed meanwhile is named, and goes out only when it is typed again", async ({
  app,
}) => {
  app.expectError(/409/);
  app.switches.usePlainPlan();
  const page = await openWorkday(app, "manager");
  const toasts = await watchToasts(page);
  const held = app.switches.hold({ path: "/api/work-day/plan", login: "manager" });
  await page.locator("#planInput").fill("60000");
  // Waits until the manager's plan is on its way, so it was sent before the colleague's. The
  // admin's request has another login and passes the hold; the released 60000 then arrives second
  // and gets the 409.
  await held.hit;
  await app.api("admin").post("/api/work-day/plan", { day_id: storedDay(app).id, plan: 55_000 });
  held.off();
  await toasts.saw(
    "План дня изменили параллельно: на сервере 55 000 ₽. Твоя сумма не отправлена — впиши план ещё раз.",
  );
  await expect(page.locator("#planInput")).toHaveValue("60000");
  expect(storedDay(app).plan).toBe(55_000);

  await page.locator("#planInput").fill("61000");
  await expect.poll(() => storedDay(app).plan, SLOW).toBe(61_000);
});

test("a colleague's close names what was not sent, until the person has read it", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  app.switches.refuse(SHIFT_SAVE);
  await takingsOf(page, VERA).fill("900");
  await app.api("admin").post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed" });
  await expect(page.getByRole("dialog")).toContainText(`${VERA} — 900`, SLOW);
  await expect(page.locator("dialog[open] .btn:visible:not(#teamChatDockLauncher)")).toHaveText(["Понятно"]);
  await button(page, "Понятно").click();
  await expect(takingsOf(page, VERA)).toHaveValue("");
  await expect(badge(page)).toHaveText("Загружено из базы");
  // The field has gone back to the server's empty value, so this single copy is where the typed
  // 900 can still be found.
  expect(await recoveryCopies(page)).toEqual(["900"]);
});

test("a day that does not load says so, and opens on the button", async ({ app }) => {
  const refusal = app.switches.refuse(DAY_READ, 500);
  // Without the checks the live refresh never gets as far as the day, so only the button can open it.
  app.switches.refuse({ path: "/api/checks" }, 500);
  const page = await app.open("manager", { route: "today" });
  await expect(page.locator("[data-workday-load-error]")).toContainText("Не удалось загрузить рабочий день", SLOW);
  refusal.off();
  await page.locator("[data-workday-retry]").click();
  await expect(cardOf(page, VERA)).toBeVisible();
});

test("an observer types and deletes, and nothing is sent; a direct request is refused", async ({ app }) => {
  app.switches.usePlainPlan();
  const page = await openWorkday(app, "observer");
  const { id } = storedShift(app, VERA);
  await takingsOf(page, VERA).focus();
  await page.keyboard.type("900");
  await page.locator("#planInput").focus();
  await page.keyboard.type("1");
  // A refusal inside the page rejects the promise. The catch turns it into its message, which
  // evaluate can hand back for the comparison below.
  const deletion = await page.evaluate(
    `TarkelWorkdayScreen.deleteRow(state.rows[0].id).catch((error) => error.message)`,
  );
  await page.evaluate("closeShiftButton.click()");
  // Gives a delayed save the time to go out. Without this wait, an empty list of requests could
  // just mean that the test looked too early.
  await app.fastForward(10_000);

  expect(deletion).toBe("Режим просмотра: изменения недоступны");
  await expect(takingsOf(page, VERA)).toHaveValue("");
  await expect(page.locator("#planInput")).toHaveValue("52000");
  expect(await page.evaluate("flushWorkdayPending()")).toBe(true);
  expect(app.switches.requests({ method: "WRITE", path: /^\/api\/work-day\/(shift|plan|commit)/ })).toEqual([]);

  const day = { city: "severogorsk", date: TEST_DATE };
  // Maps each path to its body. These requests go past the page, so the 403 has to come from the
  // server and not from fields that are closed to typing.
  const direct = { shift: { ...day, id, revenue: 900 }, [`shift/${id}/cancel`]: { reason: "проверка" }, commit: day };
  for (const [path, body] of Object.entries(direct)) {
    expect((await app.api("observer").post(`/api/work-day/${path}`, body)).status).toBe(403);
  }
});
