/*
 * Checks what the workday page shows while typing, saves, incoming checks and failed reads
 * overlap. The tests open the page through one helper that waits until the day is drawn, then
 * steer the server's answers through app.switches and, where needed, time through the page's
 * clock. A mutation observer notes what changes on the screen, for states that would be gone
 * before an assertion could look. Stored takings are asked for over the API, apart from what the
 * page claims. Holds and observers have to be in place before the action they are meant to catch.
 */
import type { Locator, Page } from "@playwright/test";
import { expensesOf } from "../server/expenses/records";
import { expense } from "../server/summary/summary.fixture";
import { type App, expect, test } from "./support/app";
import { cardOf, fieldOf, storedDay, untilLatePartsAreHere } from "./support/business-day";
import { untilSettled } from "./support/late-parts";

const DAY_READ = { method: "GET", path: /^\/api\/work-day\?/ };

/**
 * Three signs together mean that the day is ready: the checks are counted, no read is announced
 * and no placeholder row is left. Returning sooner would let late drawing pass for an effect of
 * the test.
 */
async function openDay(app: App, login = "manager", phone = false): Promise<Page> {
  const page = await app.open(login, { route: "today", phone });
  await expect(page.locator(".workday-checks-summary")).toContainText("чек");
  await expect(page.locator("[data-workday-read-status]")).toBeHidden();
  await expect(page.locator(".workday-row-place")).toHaveCount(0);
  return page;
}

/**
 * Asks as the owner, so the figure does not depend on the page under test. A body without a list
 * of shifts, or a name not in it, gives undefined, which a polling caller simply tries again.
 */
async function serverTakings(app: App, name: string): Promise<unknown> {
  const { body } = await app.api("owner").get("/api/work-day?city=severogorsk&date=2026-07-16");
  const shifts: { employee_name: string; revenue: number }[] = Array.isArray(body.shifts) ? body.shifts : [];
  return shifts.find((shift) => shift.employee_name === name)?.revenue;
}

/** Notes every change under the element; the answer reads the notes. */
async function watchChanges(root: Locator): Promise<() => Promise<string[]>> {
  // The list stays in the page, where the observer goes on adding to it, and the handle only
  // points there. A plain evaluate would have copied it at once, while it was still empty.
  const notes = await root.evaluateHandle((element) => {
    const changes: string[] = [];
    new MutationObserver((records) => {
      for (const { type, target, attributeName, addedNodes, removedNodes } of records) {
        const place = target instanceof Element ? target : target.parentElement;
        const nodes = (list: NodeList) =>
          [...list].map((node) => (node instanceof Element ? node.className : node.nodeValue));
        const what = {
          attributes: attributeName,
          characterData: target.nodeValue,
          childList: `+${nodes(addedNodes)} -${nodes(removedNodes)}`,
        };
        // A card swapped for another reads like "childList betaList: +beta-row -beta-row". The
        // tests filter on this text, so a change to its shape must be carried over to their
        // patterns.
        changes.push(`${type} ${place?.id || place?.getAttribute("class")}: ${what[type]}`);
      }
    }).observe(element, { subtree: true, childList: true, attributes: true, characterData: true });
    return changes;
  });
  return () => notes.jsonValue();
}

test("typing is never disturbed while a colleague saves and checks arrive", async ({ app }) => {
  const [page, colleague] = await Promise.all([openDay(app), openDay(app, "admin")]);
  // Sorted by takings, the list has a reason to move whenever the colleague's sums come in, and
  // this is the move that must wait.
  await page.locator('[data-beta-sort="rev"]').click();
  const order = await page.locator(".workday-name").allTextContents();
  const takings = fieldOf(page, "Данияр Касымов", "revenue");
  await takings.click();
  await page.keyboard.type("10");
  // The caret goes between the 1 and the 0, so a redraw that put it at the end would be noticed.
  // The element itself is kept next, since a locator would also accept a new input in its place.
  await page.keyboard.press("ArrowLeft");
  const input = await takings.elementHandle();
  const changes = await watchChanges(page.locator("#betaBoard"));

  for (const [round, digit] of [..."234"].entries()) {
    await fieldOf(colleague, "Вера Зимина", "revenue").fill(`${round + 7}000`);
    app.switches.deliverCheck({ employee: "Софья Лунина", amount: 1000 });
    await page.keyboard.type(digit);
    await expect(fieldOf(page, "Вера Зимина", "revenue")).toHaveValue(`${round + 7}000`);
    await expect(cardOf(page, "Софья Лунина").locator(".beta-sub-checks")).toContainText(`${round + 4} чек`);
    const typing = await input?.evaluate((own: HTMLInputElement) => [
      own === document.activeElement,
      own.value,
      own.selectionStart,
    ]);
    // In the first round the 2 gives "120" with the caret at 2; in the last the 4 gives "12340"
    // with the caret at 4.
    expect(typing).toEqual([true, `1${"234".slice(0, round + 1)}0`, round + 2]);
  }

  await expect.poll(() => serverTakings(app, "Данияр Касымов")).toBe(12_340);
  expect(await page.locator(".workday-name").allTextContents()).toEqual(order);
  // No card was moved or replaced, no figure blinked to a dash, and no arriving check looked like a shortfall.
  expect((await changes()).filter((change) => /^childList betaList|—|mismatch/.test(change))).toEqual([]);

  // Leaving the field lets the sorting catch up, and 12 340 brings the card to the top.
  await takings.blur();
  await expect(page.locator(".workday-name").first()).toHaveText("Данияр Касымов");
});

test("an unchanged tick touches no element", async ({ app }) => {
  // A new minute rightly moves the durations on, so the page's date stands still while its timers run.
  const page = await openDay(app);
  // What follows the first frame is drawn once, too.
  await untilSettled(page);
  await page.clock.setFixedTime(await page.evaluate(() => Date.now()));
  await cardOf(page, "Анна Ветрова").locator("[data-beta-toggle]").press("Enter");
  await expect(page.locator(".motion-ripple, .motion-value-change")).toHaveCount(0);
  // One full refresh runs before the observer starts, so that what is drawn for the first time is
  // not mistaken for needless work.
  await page.evaluate("mergeServerShifts(true).then(() => TarkelWorkdayScreen.loadCityChecks())");
  const changes = await watchChanges(page.locator("#todayPage"));

  for (const _tick of [1, 2, 3]) {
    await page.evaluate("TarkelWorkdayScreen.loadCityChecks({ live: true }).then(() => mergeServerShifts())");
  }
  expect(await changes()).toEqual([]);
});

test("a check that raises the takings under the caret is not undone by leaving the field", async ({ app }) => {
  const page = await openDay(app);
  const takings = fieldOf(page, "Данияр Касымов", "revenue");
  await takings.click();
  await page.keyboard.type("5000");
  await expect.poll(() => serverTakings(app, "Данияр Касымов")).toBe(5000);
  await expect(cardOf(page, "Данияр Касымов")).not.toHaveClass(/is-unsynced/);

  app.switches.deliverCheck({ employee: "Данияр Касымов", amount: 600 });
  await expect(cardOf(page, "Данияр Касымов").locator(".rev-shown")).toHaveText("5 600 ₽");
  // The card shows 5000 + 600 while the field keeps what was typed. On leaving, the field takes
  // 5600, and with no write pending the old 5000 has not been mistaken for a new edit.
  await expect(takings).toHaveValue("5000");
  await takings.blur();
  await expect(takings).toHaveValue("5600");
  expect(await page.evaluate("hasPendingWorkdayWrites()")).toBe(false);
});

test("cancelling a reduction puts the takings back, although the caret was in the field", async ({ app }) => {
  const page = await openDay(app);
  const takings = fieldOf(page, "Анна Ветрова", "revenue");
  await untilLatePartsAreHere(page);
  // A slow phone answers the question before it has drawn what was typed.
  await page.clock.pauseAt(app.world.now() + 60_000);
  await takings.fill("3000");
  await page.evaluate("void flushWorkdayPending()");
  await page.getByRole("dialog").getByRole("button", { name: "Отмена" }).click();
  await expect(takings).toHaveValue("11400");
});

test("the preview counts the day as the server then does, its expenses included", async ({ app }) => {
  const day = storedDay(app);
  expensesOf(day.city).push(expense(day.date, 1700), expense(day.date, 900, { kind: "ad" }));
  const page = await openDay(app);
  // With the save held, the page has to work out the figures itself from the typed sum, and they
  // are noted before the server has answered.
  const save = app.switches.hold({ method: "POST", path: "/api/work-day/shift" });
  await fieldOf(page, "Софья Лунина", "revenue").fill("6 001");
  await save.hit;
  await expect(page.locator("[data-workday-read-status]")).toHaveText("Предпросмотр · есть неподтверждённые изменения");
  const money = page.locator('[data-rblock]:not([data-rblock="activity"])');
  await expect(money.first()).toContainText(/46\s151\s₽/);
  const preview = await money.allInnerTexts();
  const bandNet = await page.locator("#metricNet").innerText();

  save.off();
  // Waits for the server's own finance to arrive. Compared earlier, the preview would only be
  // matched with itself.
  await expect.poll(() => page.evaluate("Boolean(state._betaStripData.canonicalFinance)")).toBe(true);
  await expect.poll(() => money.allInnerTexts()).toEqual(preview);
  await expect(page.locator("#metricNet")).toHaveText(bandNet);
});

test("takings that are no number leave the day's figures at what the server holds", async ({ app }) => {
  app.switches.usePlainPlan();
  const page = await openDay(app);
  const hero = page.locator(".figure-hero");
  const takings = fieldOf(page, "Анна Ветрова", "revenue");
  await takings.fill("12о00");
  await takings.blur();
  await expect(takings).toHaveAttribute("aria-invalid", "true");
  await expect(hero).toHaveText("42 050 ₽");
  await expect(cardOf(page, "Анна Ветрова").locator("[data-rev-chip]")).toHaveCount(0);
  // The day's figure kept Anna's saved 11 400 while the field could not be read. Now 12 400 adds
  // 1000 to it, and 42 050 becomes 43 050.
  await takings.fill("12400");
  await expect(hero).toHaveText("43 050 ₽");

  await page.locator("#planInput").fill("52о00");
  await expect(page.locator(".hero-line")).toContainText("план не задан");
});

test("a read of the checks that gave way to the operator's own save is no failure", async ({ app }) => {
  const page = await openDay(app);
  const read = app.switches.holdReply({ method: "GET", path: "/api/checks" });
  await read.hit;
  const changes = await watchChanges(page.locator("#betaBoard"));
  await fieldOf(page, "Вера Зимина", "revenue").fill("1000");
  // The mark has to be seen before its absence means anything: the next check alone could pass
  // before the save had begun. Only after both is the older reply let through.
  await expect(cardOf(page, "Вера Зимина")).toHaveClass(/is-unsynced/);
  await expect(cardOf(page, "Вера Зимина")).not.toHaveClass(/is-unsynced/);
  read.off();
  app.switches.deliverCheck({ employee: "Софья Лунина", amount: 1000 });
  await expect(page.locator(".workday-checks-summary")).toContainText("55 чеков");
  expect((await changes()).filter((change) => /Не удалось|—/.test(change))).toEqual([]);
});

test("an observer can open every card and is offered nothing to change", async ({ app }) => {
  for (const phone of [false, true]) {
    const page = await openDay(app, "observer", phone);
    await cardOf(page, "Марья Ёлкина").locator("[data-beta-toggle]").press("Enter");
    await expect(page.locator(".beta-row.open")).toContainText("Съёмка");
    await expect(page.locator(".workday-view-only")).toBeVisible();
    // Disabled, read-only and hidden fields are left out, so whatever this still finds is a field
    // an observer could change.
    const fields = page.locator("#betaBoard :is(input, select, textarea):enabled:not([readonly]):visible");
    await expect(fields).toHaveCount(0);
    await expect(page.getByRole("button", { name: /Добавить|Удалить|Закрыть смену|Внести|≠/ })).toHaveCount(0);
  }
});

test("a long wait for the server and a failed read are said in words", async ({ app }) => {
  const page = await openDay(app);
  const status = page.locator("[data-workday-read-status]");
  const read = app.switches.hold(DAY_READ);
  await fieldOf(page, "Вера Зимина", "revenue").fill("1000");
  await expect(status).toContainText(/Обновляем рабочий день|Загружаем рабочий день|Финансы обновляются/);

  // The refusal is in place before the held read is let go, so no good answer can slip in between.
  const refusal = app.switches.refuse(DAY_READ, 500);
  read.off();
  await expect(status).toContainText("Не удалось обновить");
  refusal.off();
  await expect(status).toBeHidden({ timeout: 30_000 });
  await expect(page.locator(".figure-hero")).toHaveText("43 050 ₽");
});

test("a new card is filled from the keyboard and stays put until the operator leaves it", async ({ app }) => {
  const page = await openDay(app);
  await page.locator("#addRowButton").click();
  await expect(fieldOf(page, "Новый сотрудник", "employee")).toBeFocused();
  await page.keyboard.type("Кирилл Беляев\n");
  await expect(fieldOf(page, "Кирилл Беляев", "phone")).toBeFocused();
  await expect(fieldOf(page, "Кирилл Беляев", "phone")).not.toHaveValue("");

  const place = async () => (await page.locator(".workday-name").allTextContents()).indexOf("Кирилл Беляев");
  const before = await place();
  await fieldOf(page, "Кирилл Беляев", "startedAt").click();
  // Each line break is an Enter that moves on, so this fills the start, the end and the place. 930
  // becomes 09:30 and 1730 becomes 17:30, and the duration 8:00 follows them without a space in
  // the card's text.
  await page.keyboard.type("930\n1730\nПричал");
  await expect(cardOf(page, "Кирилл Беляев").locator(".workday-times")).toHaveText("09:30–17:308:00");
  expect(await place()).toBe(before);

  // The card is sorted in only when it is left. The index counts from zero, so 9 is the tenth
  // place.
  await fieldOf(page, "Кирилл Беляев", "location").blur();
  await expect.poll(place).toBe(9);
  await expect(cardOf(page, "Кирилл Беляев").locator(".workday-point")).toContainText("Причал");
});

test("the tiles are chosen once and stay chosen", async ({ app }) => {
  const page = await openDay(app);
  const captions = page.locator("#betaStrip .caption");
  await page.locator("#betaStripBtn").click();
  await page.locator("#betaStripPop").getByLabel("Лучший выход", { exact: true }).check();
  await page.locator("#betaStripPop").getByLabel("Отправка", { exact: true }).uncheck();
  await page.reload();
  // The whole list is compared in order, so the tile ticked before the reload must be there and
  // the unticked one must be gone.
  await expect(captions).toHaveText([
    "Оборот за день",
    "Сегодня · активность",
    "Чистыми в кассу",
    "Распределение денег",
    "Лучший выход",
  ]);
  await expect(page.locator('[data-rblock="top"]')).toContainText("11 400 ₽Анна Ветрова");
});

test("a shift entered ahead of its start waits until its hour", async ({ app }) => {
  const page = await openDay(app);
  const running = page.locator('[data-beta-shift-filter="active"] small');
  await expect(running).toHaveText("6");
  await expect(cardOf(page, "Вера Зимина").locator(".workday-times")).toHaveText("19:00по плану");
  // Twenty minutes carry the clock past 19:00. One more shift is running, and in 19:000:0 the
  // start is followed directly by a duration that has just begun.
  await app.fastForward(20 * 60_000);
  await expect(running).toHaveText("7");
  await expect(cardOf(page, "Вера Зимина").locator(".workday-times")).toContainText("19:000:0");
});

test("on a phone nothing sticks out, with every card unfolded", async ({ app }) => {
  const page = await openDay(app, "manager", true);
  await page.getByLabel("Вид и действия").tap();
  await page.locator("[data-beta-expand]").tap();
  await expect(page.locator(".beta-row.open")).toHaveCount(9);
  // Gives the class names of parts whose right edge lies beyond 390 px, so a failure tells what
  // sticks out. It is polled because the cards may still be unfolding.
  const outside = () =>
    page
      .locator("#betaList *")
      .evaluateAll((parts) =>
        parts.filter((part) => part.getBoundingClientRect().right > 390).map((part) => part.className),
      );
  await expect.poll(outside).toEqual([]);
});
