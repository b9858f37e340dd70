/*
 * Runs the workday in one or two pages and compares what they show with the day that the server
 * has stored. Many cases are about order: a request or its reply is held, something else overtakes
 * it after hit, and off lets it go. Edits made straight to the stored day come before the page
 * opens, so that its first read finds them. From closing the day the tests go on to the date,
 * leaving the page, mismatched takings, colleagues, add-on sales, the report and the range of
 * dates.
 */
import type { Page } from "@playwright/test";
import { formatAmount } from "../lib/domain/money";
import { shiftPay } from "../server/workday/finance";
import { type App, expect, TEST_DATE, test } from "./support/app";
import {
  button,
  cardOf,
  closePlanEditor,
  openWorkday,
  storedDay,
  storedShift,
  takingsOf,
  untilLatePartsAreHere,
  YESTERDAY,
} from "./support/business-day";
import { watchToasts } from "./support/messages";

/**
 * A filter for holding, refusing and counting alike. It names no method, so whatever goes to this
 * address matches.
 */
const COMMIT = { path: "/api/work-day/commit" };
const DAY_READ = { method: "GET", path: "/api/work-day" };
const SHIFT_SAVE = { method: "POST", path: "/api/work-day/shift" };

/**
 * Fills only the ends that are empty, so that a missing one doesn't stop the closing. It is called
 * before a page opens and reads the day.
 */
function endAllShifts(app: App): void {
  for (const { fields } of storedDay(app).shifts) fields.end_time ||= "21:00";
}

/**
 * Returns when the question has been answered, not when the day is closed, so a caller can hold
 * the commit and act before it arrives.
 */
async function closeDay(page: Page): Promise<void> {
  await button(page, "Закрыть смену").click();
  await button(page, "Да").click();
}

/** Lets a write be confirmed while a read of the day from before it is still on its way, and no later read succeed. */
async function overtakeRead(app: App, page: Page, write: { off(): void }, confirmed: () => Promise<void>) {
  // The reply is already made when it is held, so it carries the day as it was before the write.
  const early = app.switches.holdReply(DAY_READ);
  // Not awaited yet, for it can't settle before its reply is let go further down.
  const settled = page.evaluate("mergeServerShifts(true)");
  await early.hit;
  // With later reads failing, the page can be right only through the answer to the write. A fresh
  // read would hide a state that was put back wrongly.
  app.switches.refuse(DAY_READ, 500);
  write.off();
  await confirmed();
  early.off();
  await settled;
  // The same check once more, now that the old reply has been taken in and could have undone the
  // write.
  await confirmed();
}

test.describe("closing the day", () => {
  test("asks for the plan, then for the point, closes for everyone, and only an approver reopens", async ({ app }) => {
    endAllShifts(app);
    app.switches.usePlainPlan();
    // Two gaps are made, a day without a plan and a shift without a point. The page asks for them
    // one at a time, the plan first.
    storedDay(app).plan = 0;
    storedShift(app, "Анна Ветрова").fields.location_name = "";
    const [manager, owner] = await Promise.all([
      openWorkday(app, "manager", { phone: true }),
      openWorkday(app, "owner"),
    ]);
    const toasts = await watchToasts(manager);
    // As a browser does when the kept connection breaks: the page sees only the second answer.
    await manager.route("**/api/work-day/commit", async (route) => {
      // fetch sends the commit and its answer is dropped; continue then sends the same request
      // again. The server sees it twice, and the second answer must still pass for a success.
      await route.fetch();
      await route.continue();
    });

    await button(manager, "Закрыть смену").click();
    await toasts.saw("Впиши план города — без него закрыть день нельзя");
    await expect(manager.locator("#dayPlanDialog [name=teamPlan]")).toBeFocused();
    await closePlanEditor(manager);
    await manager.locator("#planInput").fill("50 000");

    await button(manager, "Закрыть смену").click();
    await toasts.saw("Заполни выходы перед закрытием — не хватает: №1 (точка)");
    const point = cardOf(manager, "Анна Ветрова").locator('[data-field="location"]');
    await expect(point).toBeInViewport();
    await point.fill("Причал");

    await button(manager, "Закрыть смену").click();
    await expect(manager.locator("#confirmDialog")).toContainText("В базу попадёт выходов: 9.");
    await button(manager, "Да").click();
    await toasts.saw("Смена закрыта · 9 выходов в базе");
    await closePlanEditor(manager);
    // The plan was typed as 50 000 and is stored as a number without the space.
    expect(storedDay(app)).toMatchObject({ plan: 50_000, closedWith: expect.anything() });
    expect(storedShift(app, "Анна Ветрова").fields).toMatchObject({ location_name: "Причал", revenue: 11_400 });
    await expect(manager.locator("#workdayReceipt .amount")).toHaveText([/\d\s₽/, /\d\s₽/]);
    await expect(manager.locator("#reopenShiftButton")).toBeHidden();

    await expect(owner.locator("#dayStatus")).toHaveText("Смена закрыта");
    await button(owner, "Открыть смену").click();
    await owner.locator(".danger-action-dialog textarea").fill("Не внесли вечерний чек");
    await owner.locator(".danger-action-dialog").getByRole("button", { name: "Открыть смену" }).click();
    // The manager's page presses nothing here: it has to learn from the server that the owner has
    // opened the day.
    await expect(button(manager, "Закрыть смену")).toBeEnabled();
    await expect(owner.locator("#workdayReceipt")).toBeHidden();
  });

  test("a check and one's own sum that overtake the commit close with the day, and pass for nobody else's", async ({
    app,
  }) => {
    endAllShifts(app);
    const page = await openWorkday(app, "manager");
    const toasts = await watchToasts(page);
    // The overtaken commit is answered with a conflict. Nobody presses again in this test, so the
    // page itself has to get from there to a closed day.
    app.expectError(/409/);
    // Held on its way in, so both changes below are stored ahead of it.
    const held = app.switches.hold(COMMIT);
    await closeDay(page);
    await held.hit;
    await expect(button(page, "Закрыть смену")).toBeDisabled();
    app.switches.deliverCheck({ employee: "Глеб Орлов", amount: 250 });
    await takingsOf(page, "Вера Зимина").fill("900");
    await expect.poll(() => storedShift(app, "Вера Зимина").fields.revenue).toBe(900);
    held.off();
    await toasts.saw(expect.stringContaining("Смена закрыта"));
    await expect(page.locator("#dayStatus")).toHaveText("Смена закрыта");
    // The delivered check adds its 250 to takings of 2750.
    expect(storedShift(app, "Глеб Орлов").fields.revenue).toBe(3000);
    expect(storedShift(app, "Вера Зимина").fields.revenue).toBe(900);
  });

  test("a colleague's sum that overtakes the commit is shown before the day is closed", async ({ app }) => {
    endAllShifts(app);
    const page = await openWorkday(app, "manager");
    const toasts = await watchToasts(page);
    app.expectError(/409/);
    const held = app.switches.hold(COMMIT);
    await closeDay(page);
    await held.hit;
    const { id } = storedShift(app, "Вера Зимина");
    // Stored under another login and past this page, which hasn't shown the 900 to its user when
    // the commit arrives.
    await app.api("admin").post("/api/work-day/shift", { city: "severogorsk", date: TEST_DATE, id, revenue: 900 });
    held.off();
    await toasts.saw("День изменён другим пользователем. Локальные правки сохранены.");
    // Unlike one's own change, a colleague's leaves the day open until the manager has been told
    // and closes it again.
    expect(storedDay(app).closedWith).toBeUndefined();
    await closeDay(page);
    await expect(page.locator("#dayStatus")).toHaveText("Смена закрыта");
    expect(storedShift(app, "Вера Зимина").fields.revenue).toBe(900);
  });

  test("a read from before the commit does not open the day again", async ({ app }) => {
    endAllShifts(app);
    const page = await openWorkday(app, "manager");
    const commit = app.switches.hold(COMMIT);
    await closeDay(page);
    await commit.hit;
    // The held commit is passed as the write, so it is let go after the old read has been answered
    // and before that answer arrives.
    await overtakeRead(app, page, commit, () => expect(page.locator("#dayStatus")).toHaveText("Смена закрыта"));
  });

  test("whoever turns to another day meanwhile reads which one was closed, and which was not", async ({ app }) => {
    app.expectError(/422/);
    endAllShifts(app);
    const page = await openWorkday(app, "manager");
    const toasts = await watchToasts(page);
    // Two rounds, the first refused and the second accepted. In both the answer comes when another
    // day is on the screen.
    for (const [isRefused, said] of [
      [true, "Нет итога"],
      [false, "Смена закрыта · 9 выходов в базе"],
    ]) {
      // Each switch is good for one request, so the refusal of the first round doesn't reach into
      // the second.
      const held = app.switches.hold({ ...COMMIT, times: 1 });
      if (isRefused) app.switches.refuse({ ...COMMIT, times: 1 }, 422, { ok: false, error: said });
      await closeDay(page);
      await held.hit;
      await button(page, "Предыдущий день").click();
      await expect(page.locator("#businessDate")).toHaveValue(YESTERDAY);
      held.off();
      // The toast names the city and the date of the commit, for the screen shows the day before
      // by now.
      await toasts.saw(`Северогорск · 16.07 чт · ${said}`);
      await button(page, "Следующий день").click();
    }
  });

  test("a half-filled shift that turns up while the question is open stops the closing", async ({ app }) => {
    endAllShifts(app);
    const page = await openWorkday(app, "manager");
    const toasts = await watchToasts(page);
    await button(page, "Закрыть смену").click();
    await expect(button(page, "Да")).toBeVisible();
    // This check brings a tenth shift that still lacks fields. It comes after the question was
    // put, so the shifts have to be looked through again once it is answered.
    app.switches.deliverCheck({ employee: "Кирилл Беляев", amount: 700 });
    await button(page, "Да").click();
    await toasts.saw(expect.stringContaining("не хватает: №10"));
    expect(app.switches.requests(COMMIT)).toEqual([]);
  });

  test("an observer's presses send nothing", async ({ app }) => {
    endAllShifts(app);
    const page = await openWorkday(app, "observer");
    const toasts = await watchToasts(page);
    // A dispatched event reaches the listener even where an ordinary click would wait for the
    // button to be usable.
    await page.locator("[data-close-shift]").first().dispatchEvent("click");
    await toasts.saw("Режим просмотра: изменения недоступны");
    await expect(page.locator("#checksMismatch")).toContainText("Марья Ёлкина");
    // An observer sees the mismatch but is given no button to align it.
    await expect(page.locator("[data-apply-rev]")).toHaveCount(0);
    expect(app.switches.requests({ method: "WRITE", path: /^\/api\/(work-day|presence)/ })).toEqual([]);
  });
});

test.describe("the business date", () => {
  test("waits for an unsaved row, and of two quick choices the newest wins", async ({ app }) => {
    const page = await openWorkday(app, "manager");
    const held = app.switches.hold(SHIFT_SAVE);
    await takingsOf(page, "Глеб Орлов").fill("3000");
    // Both calls start in one go, and void keeps evaluate from waiting for them. They have to wait
    // for the held save, and by then the newer date has taken the older one's place, so the 10th
    // is never asked for.
    await page.evaluate("void openBusinessDate('2026-07-10'); void openBusinessDate('2026-07-12')");
    await held.hit;
    held.off();
    await expect(page.locator("#workdayReceipt")).toContainText("12.07.2026");
    await expect(page.locator("#businessDate")).toHaveValue("2026-07-12");
    expect(storedShift(app, "Глеб Орлов").fields.revenue).toBe(3000);
    expect(app.switches.requests({ path: /2026-07-10/ })).toEqual([]);
  });

  test("turns at 08:00 of the city that is open, not of the default one", async ({ app }) => {
    // In a city at +07:00 it is exactly 08:00, and the new business day has begun. Further west
    // the clock still shows less, so the manager's city stays on the day before.
    await app.setClock("2026-07-16T08:00:00+07:00");
    const storage = { "tk:prefs": JSON.stringify({ defaultCity: "kedrovsk" }) };
    const [east, west] = await Promise.all([
      app.open("owner", { route: "today", storage }),
      app.open("manager", { route: "today" }),
    ]);
    await expect(east.locator("#businessDate")).toHaveValue(TEST_DATE);
    await expect(west.locator("#businessDate")).toHaveValue(YESTERDAY);
  });

  test("goes on with the day in a page that was left open overnight", async ({ app }) => {
    const page = await openWorkday(app, "manager");
    // Seventeen hours, given in milliseconds, take the page past the next turn of the day. The
    // press on the body stands for somebody coming back to it.
    await app.fastForward(17 * 3_600_000);
    await page.dispatchEvent("body", "pointerdown");
    await expect(page.locator("#businessDate")).toHaveValue("2026-07-17");
  });

  test("stays while saves are refused", async ({ app }) => {
    const page = await openWorkday(app, "manager");
    const toasts = await watchToasts(page);
    // The refusal has no limit, so the save that the change of date waits for can't succeed
    // either.
    app.switches.refuse(SHIFT_SAVE, 422, { ok: false, error: "Не принято" });
    await takingsOf(page, "Глеб Орлов").fill("3000");
    await button(page, "Предыдущий день").click();
    await toasts.saw(expect.stringContaining("Дата не переключена"));
    await expect(page.locator("#businessDate")).toHaveValue(TEST_DATE);
    await expect(takingsOf(page, "Глеб Орлов")).toHaveValue("3000");
  });
});

test.describe("with the page's timers standing still", () => {
  // Each text is run in the page as it stands. The second has to feign a hidden document, since
  // the test's page remains in view.
  const LEAVINGS = {
    left: "dispatchEvent(new Event('pagehide'))",
    hidden:
      "Object.defineProperty(document, 'hidden', { value: true }); document.dispatchEvent(new Event('visibilitychange'))",
  };

  for (const [how, leave] of Object.entries(LEAVINGS)) {
    test(`a page that is ${how} keeps the last keystroke and sends it`, async ({ app }) => {
      const page = await openWorkday(app, "manager");
      // From here no timer of the page fires, so a delayed save can't do the work: what is kept
      // and sent must come from the leaving itself. The moment lies a minute ahead, as a clock can
      // be paused only at a time that is still to come.
      await page.clock.pauseAt(app.world.now() + 60_000);
      await takingsOf(page, "Глеб Орлов").fill("3333");
      // Leaving and reading the storage share one evaluate, so the text has to be there as soon as
      // the listeners have returned.
      expect(await page.evaluate(`${leave}; JSON.stringify({ ...localStorage })`)).toContain("3333");
      await expect.poll(() => storedShift(app, "Глеб Орлов").fields.revenue).toBe(3333);
    });
  }

  test("the network's return sends what was typed without it", async ({ app }) => {
    const page = await openWorkday(app, "manager");
    await page.context().setOffline(true);
    await page.clock.pauseAt(app.world.now() + 60_000);
    await takingsOf(page, "Глеб Орлов").fill("3333");
    // Lets a second's worth of timers run without a network, so that a delayed save has had its
    // chance to fail before the connection returns.
    await page.clock.runFor(1000);
    await page.context().setOffline(false);
    await expect.poll(() => storedShift(app, "Глеб Орлов").fields.revenue).toBe(3333);
  });

  test("a period includes the takings typed just before it was opened", async ({ app }) => {
    const page = await openWorkday(app, "manager");
    // A part that waits on a timer would not arrive once the clock stands still.
    await untilLatePartsAreHere(page);
    await page.clock.pauseAt(app.world.now() + 60_000);
    await takingsOf(page, "Глеб Орлов").fill("3000");
    await button(page, "Диапазон дат").click();
    // The day stood at 40 250. Raising one shift from 2 750 to 3 000 adds 250, which makes 40 500
    // only if the sum just typed is included.
    await expect(page.locator("#rangeViewMeta")).toContainText("40 500 ₽ сбор");
  });
});

test.describe("takings below the checks", () => {
  test("the card says so, and one tap aligns them", async ({ app }) => {
    const page = await openWorkday(app, "manager", { phone: true });
    const toasts = await watchToasts(page);
    const card = cardOf(page, "Марья Ёлкина");
    await expect(card).toContainText("≠ 5 200 ₽");
    await card.locator("[data-rev-chip]").tap();
    await toasts.saw(expect.stringContaining("Сбор выровнен по чекам · "));
    await expect.poll(() => storedShift(app, "Марья Ёлкина").fields.revenue).toBe(5200);
    await expect(card).not.toContainText("≠");
    // The chip lies on the card, and a tap on it must not open the card as well.
    await expect(card).not.toHaveClass(/\bopen\b/);
    await expect(page.locator("#checksMismatch")).toBeHidden();
  });

  test("the queue reads «5 200» as money, and never hands one shift the checks of another", async ({ app }) => {
    // A second shift for the same person, with its own start, no takings and no route points.
    const second = { ...storedShift(app, "Глеб Орлов").fields, start_time: "18:30", revenue: 0, route_points: [] };
    const place = { business_day_id: storedDay(app).id, city: "severogorsk", date: TEST_DATE };
    const added = await app.api("owner").post("/api/work-day/shift", { ...second, ...place, client_key: "evening" });
    expect(added.body.ok).toBe(true);
    const page = await openWorkday(app, "manager");
    const queue = page.locator("#checksMismatch");
    // One line and no more: the evening shift, whose takings are 0, must not be held against the
    // checks of the earlier one.
    await expect(queue.locator("li")).toHaveText([/Марья Ёлкина: Сбор 4\s600\s₽ ≠ чеки 5\s200\s₽/]);
    await takingsOf(page, "Марья Ёлкина").fill("5 200");
    // After this the typed text has to equal the checks' 5200 in spite of its space, or the line
    // would stay.
    await takingsOf(page, "Марья Ёлкина").blur();
    await expect(queue).toBeHidden();
  });
});

// What waits differs with the login, so the same press is tried for both and must end at a
// different button.
for (const [login, decision] of Object.entries({
  manager: "[data-apply-rev]",
  manager2: "[data-check-guard-action=approve]",
}))
  test(`in a low window one press on what waits leads ${login} to the first decision`, async ({ app }) => {
    const page = await app.open(login, { route: "today" });
    await page.setViewportSize({ width: 1366, height: 650 });
    // A ratio of 1 asks for the whole element to be in the window, where an edge of it would
    // satisfy the default.
    await expect(page.locator("#workdayWaiting")).toBeInViewport({ ratio: 1 });
    await page.locator("#workdayWaiting").click();
    await expect(page.locator(decision).locator("visible=true").first()).toBeInViewport({ ratio: 1 });
    await expect(page.locator(".workday-checks-summary")).toBeInViewport({ ratio: 1 });
  });

test("colleagues see each other, the card that one is typing in, and who changed what", async ({ app }) => {
  const owner = await openWorkday(app, "owner");
  const toasts = await watchToasts(owner);
  const manager = await openWorkday(app, "manager");
  // Focus alone has to be enough for the colleague to see who is in the card; nothing is typed
  // yet.
  await takingsOf(manager, "Глеб Орлов").focus();
  await expect(cardOf(owner, "Глеб Орлов")).toContainText("✎ Ольга Громова", { timeout: 25_000 });
  await expect(owner.locator("#workdayPresence")).toContainText("Ольга Громова тоже здесь");

  const feed = { path: "/api/presence/changes", login: "owner" };
  // A position above zero shows that the owner's page has taken in a first answer. What the
  // manager changes next then reaches it as news.
  await expect.poll(() => app.switches.requests(feed).at(-1)?.query, { timeout: 25_000 }).toMatch(/since=[1-9]/);
  await takingsOf(manager, "Глеб Орлов").fill("3000");
  await takingsOf(manager, "Глеб Орлов").blur();
  await toasts.saw(expect.stringMatching(/^Ольга Громова: .*3 000/));
  await expect(owner.locator(".row-editing-badge")).toHaveCount(0, { timeout: 25_000 });

  await manager.evaluate("location.hash = '#tasks'");
  await expect(owner.locator("#workdayPresence")).toBeHidden({ timeout: 25_000 });
  // From here on keys do the work, and the focus must move to the colleague's button by itself.
  await owner.locator("#presenceStack").press("Enter");
  await expect(button(owner, "Открыть профиль: Ольга Громова")).toBeFocused();
  await owner.keyboard.press("Enter");
  await button(owner, "Открыть экран").click();
  // The address is the screen to which the manager went a moment ago.
  await expect(owner).toHaveURL(/#tasks$/);
});

test("on a phone the menu says how many colleagues are there, and opens their list", async ({ app }) => {
  await openWorkday(app, "manager");
  const page = await app.open("owner", { phone: true });
  await page.getByRole("link", { name: "Ещё" }).tap();
  await button(page, "Сейчас в сети · 1").tap();
  await button(page, "Открыть профиль: Ольга Громова").tap();
  await button(page, "Открыть экран").tap();
  await expect(page).toHaveURL(/#today$/);
});

test("presence that could not be loaded is asked for again, and then starts", async ({ app }) => {
  const script = { path: "/assets/js/presence.js" };
  // The script is refused, not a request that it makes, so presence can't even begin.
  const refused = app.switches.refuse(script, 503);
  await openWorkday(app, "owner");
  await refused.hit;
  refused.off();
  await expect
    .poll(async () => {
      // Each round moves the clock on by fifteen seconds, so the next attempt comes without the
      // test living through the pause.
      await app.fastForward(15_000);
      return app.switches.requests({ path: "/api/presence/changes" }).length;
    })
    .toBeGreaterThan(0);
});

test.describe("add-on sales", () => {
  const ISSUE = { path: "/api/addon-issues" };

  async function openSection(app: App) {
    const page = await openWorkday(app, "manager");
    await cardOf(page, "Анна Ветрова").locator("[data-beta-toggle]").click();
    return { page, section: page.locator(".workday-sect-addons") };
  }

  test("quick presses add up, one request at a time", async ({ app }) => {
    const { section } = await openSection(app);
    const product = section.locator(".addon-issue", { hasText: "Магнит с фото" });
    const held = app.switches.hold(ISSUE);
    // The quantity starts at 5. The first press sends 6; the other two are gathered while that
    // request is held and go out together as 8. The numbers sent are totals, not steps.
    await product.getByLabel("Увеличить").click({ clickCount: 3 });
    await held.hit;
    held.off();
    await expect(product.locator("output")).toHaveText("8");
    expect(app.switches.requests(ISSUE).map(({ body }) => body)).toMatchObject([{ quantity: 6 }, { quantity: 8 }]);
  });

  test("a read from before a press does not put the former quantity back", async ({ app }) => {
    const { page, section } = await openSection(app);
    const product = section.locator(".addon-issue", { hasText: "Магнит с фото" });
    // Held on the way in, so the read that overtakeRead starts is still answered with the old
    // quantity of 5.
    const issue = app.switches.hold(ISSUE);
    await product.getByLabel("Увеличить").click();
    await issue.hit;
    await overtakeRead(app, page, issue, () => expect(product.locator("output")).toHaveText("6"));
  });

  test("an answer that comes after the date has changed leaves the new day alone", async ({ app }) => {
    const { page, section } = await openSection(app);
    const held = app.switches.holdReply(ISSUE);
    await section.getByLabel("Увеличить").first().click();
    await held.hit;
    await page.evaluate(`openBusinessDate("${YESTERDAY}")`);
    // The new day's add-ons as they are before the late answer, for comparison.
    const before = await page.evaluate("state.addonDay");
    // Reads of the day are held from here to the end, so a fresh one can't cover up what the late
    // answer has done.
    app.switches.hold(DAY_READ);
    const answered = page.waitForEvent("requestfinished", (request) => request.url().endsWith(ISSUE.path));
    held.off();
    await answered;
    // The request counts as finished before the page's own code has dealt with it. A whole round
    // trip of another request gives that code its time.
    await page.evaluate("fetch('/api/me').then((response) => response.text())");
    expect(await page.evaluate("state.addonDay")).toEqual(before);
  });

  test("a sale is corrected once although its answer was lost, then annulled, each with a reason", async ({ app }) => {
    const { page, section } = await openSection(app);
    const dialog = page.locator("#addonCorrectionDialog");
    await section.getByLabel("Исправить продажу").click();
    await dialog.getByLabel("Продал за").fill("500");
    // A quarter of 500 is 125, and the remaining 375 go to the company.
    await expect(dialog).toContainText("Фотографу 125 ₽ · компании 375 ₽");
    // Not accepted as a reason: the dialog stays and asks for one.
    await dialog.getByLabel("Причина").fill("ок");
    await button(page, "Сохранить").click();
    await expect(dialog).toContainText("Укажи причину исправления");

    await dialog.getByLabel("Причина").fill("Скидка постоянному гостю");
    // The correction is stored, but its answer can't be read. The page may not claim success, and
    // the next press must not become a second correction.
    const lost = app.switches.garbleReply({ method: "PATCH", path: /addon-sales/ });
    await button(page, "Сохранить").click();
    await expect(dialog).toContainText("Нет подтверждения сервера");
    lost.off();
    await button(page, "Сохранить").click();
    await expect(section.locator(".addon-sale")).toContainText(/500\s₽[\s\S]*ниже порога/);
    expect(storedShift(app, "Анна Ветрова").sales[0]?.corrections).toHaveLength(1);

    await section.getByLabel("Удалить продажу").click();
    await expect(dialog.getByLabel("Причина")).toBeFocused();
    await dialog.getByRole("button", { name: "Удалить продажу" }).click();
    await expect(dialog).toContainText("Укажи причину удаления");
    await dialog.getByLabel("Причина").fill("Гость вернул товар");
    await dialog.getByRole("button", { name: "Удалить продажу" }).click();
    await expect(section.locator(".addon-sale")).toContainText("аннулирована");
    // An annulled sale keeps its line but can't be corrected or removed any more.
    await expect(section.locator(".addon-sale button")).toHaveCount(0);
  });
});

test.describe("the shift report", () => {
  const READ = { method: "GET", path: "/api/work-day/report" };
  const STORED = { cash: 9000, shots_count: 40, photos_count: 300, issues: "Дождь" };

  test("a late answer fills only the fields that nobody has touched, and those are not thrown away unasked", async ({
    app,
  }) => {
    // A copy, so that a save which writes into the stored day leaves the constant fit for
    // comparison.
    storedDay(app).report = { ...STORED };
    const page = await openWorkday(app, "manager");
    const held = app.switches.hold(READ);
    await button(page, "Отчёт").click();
    // Typed while the read is held. The late answer must go round this field and fill the others.
    await page.locator("#shiftReportCash").fill("12 000");
    await held.hit;
    held.off();
    await expect(page.locator("#shiftReportIssues")).toHaveValue("Дождь");
    // Escape asks before it throws the text away, and cancelling leads back to the form with
    // everything in it.
    await page.keyboard.press("Escape");
    await page.locator("#confirmCancelBtn").click();
    await page.locator("#shiftReportPhotos").fill("");
    await button(page, "Сохранить").click();
    await expect(page.locator("#shiftReportDialog")).toBeHidden();
    // The typed 12 000 is stored as 12000 and the emptied field as 0. The fields left alone go
    // back as they were read.
    expect(storedDay(app).report).toEqual({ ...STORED, cash: 12_000, photos_count: 0 });
  });

  test("says that it could not be read, shows a colleague's text before it goes over it, and refuses a guess", async ({
    app,
  }) => {
    storedDay(app).report = { ...STORED };
    const page = await openWorkday(app, "manager");
    const dialog = page.locator("#shiftReportDialog");
    const failing = app.switches.refuse(READ, 500);
    await button(page, "Отчёт").click();
    await expect(dialog).toContainText("Не удалось загрузить отчёт");
    failing.off();
    await page.locator("#shiftReportIssues").fill("Сел аккумулятор");
    // This could mean 1250 or one and a quarter, so the form asks for one whole number and doesn't
    // choose.
    await page.locator("#shiftReportPhotos").fill("1.250");
    await button(page, "Сохранить").click();
    await expect(dialog).toContainText("Впиши одно целое число");

    await page.locator("#shiftReportPhotos").fill("1 250");
    await button(page, "Сохранить").click();
    await expect(dialog).toContainText(`Коллега: ${STORED.photos_count}`);
    await expect(dialog).toContainText("Коллега: Дождь");
    // The first press has saved nothing; it only brought up the colleague's values. The second
    // press goes over them knowingly.
    expect(storedDay(app).report).toEqual(STORED);
    await button(page, "Сохранить").click();
    await expect(dialog).toBeHidden();
    // A number is replaced, while texts are joined, the colleague's line first. Cash and shots,
    // which nobody touched, keep what was stored.
    expect(storedDay(app).report).toEqual({ ...STORED, photos_count: 1250, issues: "Дождь\nСел аккумулятор" });
  });

  test("is not saved over a stored one that could not be read live", async ({ app }) => {
    storedDay(app).report = { ...STORED };
    const page = await openWorkday(app, "manager");
    // The answer succeeds but is marked as a saved copy, so its null doesn't prove that there is
    // no report.
    app.switches.refuse(READ, 200, { ok: true, report: null, offlineSavedAt: 1 });
    await button(page, "Отчёт").click();
    await page.locator("#shiftReportShots").fill("41");
    await button(page, "Сохранить").click();
    // The first save writes nothing and brings the stored values into the untouched fields. Only
    // the second one changes the shots from 40 to 41.
    await expect(page.locator("#shiftReportCash")).toHaveValue(String(STORED.cash));
    expect(storedDay(app).report).toEqual(STORED);

    await button(page, "Сохранить").click();
    await expect(page.locator("#shiftReportDialog")).toBeHidden();
    expect(storedDay(app).report).toEqual({ ...STORED, shots_count: 41 });
  });
});

test("range mode shows a period's shifts and reports, and leaving it brings the day back fresh", async ({ app }) => {
  const page = await openWorkday(app, "admin");
  const toasts = await watchToasts(page);
  const title = page.locator("#rangeViewTitle");
  await button(page, "Диапазон дат").click();
  await expect(page.locator("#rangeViewMeta")).toHaveText("9 выходов · 40 250 ₽ сбор · 1 день");
  await expect(page.locator("#betaBoard")).toBeHidden();

  await button(page, "21–конец").click();
  await expect(title).toHaveText("Выходы: 21.07 вт — 31.07 пт");
  await expect(page.locator("#rangeViewEmpty")).toBeVisible();

  // The start lies after the end. Once swapped, 1 to 3 July gives the three dates counted below.
  await page.evaluate("rangeFromInput.value = '2026-07-03'; rangeToInput.value = '2026-07-01'");
  await button(page, "Показать период").click();
  await toasts.saw("Даты поменяны местами. Период применён.");
  await expect(page.locator("[data-range-date]")).toHaveCount(3);

  await button(page, "Сводка отчётов").click();
  await button(page, "Показать").click();
  await expect(page.locator("#reportsSummaryBody li")).toHaveCount(15);
  await page.keyboard.press("Escape");

  // An empty period from a saved copy must be marked as such, or it would pass for a period
  // without shifts.
  app.switches.refuse({ path: "/api/work-day/range" }, 200, { ok: true, days: [], offlineSavedAt: 1 });
  await button(page, "Месяц").click();
  await expect(page.locator("#rangeViewSaved")).toBeVisible();

  // Delivered while the day is out of sight. The 3000 at the end is 2750 and this 250, so it shows
  // that the day has caught up.
  app.switches.deliverCheck({ employee: "Глеб Орлов", amount: 250 });
  await page.locator("#rangeCloseButton").click();
  await expect(page.locator("#rangeView")).toBeHidden();
  await expect(takingsOf(page, "Глеб Орлов")).toHaveValue("3000");
});

test("a period's salaries follow the city's rates, however late these come", async ({ app }) => {
  const page = await openWorkday(app, "owner");
  const table = page.locator("#rangeViewBody");
  await button(page, "Диапазон дат").click();
  // The table can draw the new city's currency while its rates are held back. When they come,
  // salaries already on the screen have to be reckoned again.
  const rates = app.switches.hold({ path: "/api/salary-rates" });
  await page.evaluate("selectCity('aksai')");
  await expect(table).toContainText("₸");
  rates.off();
  const day = storedDay(app, TEST_DATE, "aksai");
  // The expected texts come from the server's own reckoning, one for each stored shift, and the
  // column must match them in number and order.
  const salaries = day.shifts.map((shift) => formatAmount(shiftPay(day, shift).salary, "KZT", "ru-KZ"));
  await expect(table.locator('[data-label="ЗП"]')).toHaveText(salaries);
});

test("the phone's plus leaves the period, so that the new card can be seen", async ({ app }) => {
  const page = await openWorkday(app, "manager", { phone: true });
  await button(page, "Диапазон дат").click();
  await expect(page.locator("#rangeViewMeta")).toContainText("9 выходов");
  await page.locator("#contextFab").click();
  await page.getByRole("menuitem", { name: "Выход в смену" }).click();
  await expect(page.locator("#rangeViewMeta")).toBeHidden();
  // The new card has to outlast a fresh read of the day: nine shifts and this one make ten.
  await page.evaluate("mergeServerShifts(true)");
  await expect(page.locator(".beta-row:visible")).toHaveCount(10);
});
