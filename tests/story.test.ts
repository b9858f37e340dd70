// One person's way through the whole product, each step taken on the screen of whoever takes it: a lead becomes a
// photographer, works a day, is paid, and the month is closed. What was typed is the only source of the sums below, and
// every screen must show them. The month has no other work, so its figures are that day's.
import { readFile } from "node:fs/promises";
import type { Locator, Page } from "@playwright/test";
import type { DayPlanReply } from "../contracts/day-plan";
import type { MonthClosureStatus, OpenDay } from "../contracts/director";
import { sleep } from "../lib/async";
import type { ApiClient } from "../server/in-process";
import { expect as base, test } from "./support/app";
import { button, cardOf, closePlanEditor, closeTheDay, fieldOf } from "./support/business-day";
import { openSettingsTab } from "./support/views";

/**
 * Each assertion waits up to 30 seconds, since much of what is checked on one screen was done on
 * another and has to arrive there first.
 */
const expect = base.configure({ timeout: 30_000 });

/**
 * The name is typed once, in the lead's form. From then on it is the key by which rows, fields,
 * buttons and history entries are found.
 */
const NAME = "Зоя Ким";
/**
 * The owner sets this one. At the first login the newcomer swaps it for OWN_PASSWORD.
 */
const FIRST_PASSWORD = "pervyj-den-2026";
const OWN_PASSWORD = "moj-kadr-2026";

/**
 * The clock stands on this day for the interview and the hiring, though the hire date typed into
 * the form is that of WORKS_ON.
 */
const HIRED_ON = "2026-06-30";
/**
 * The forms and the history write this date as 02.07.2026, which is spelled out by hand in HISTORY
 * and in the hiring step. Change them together.
 */
const WORKS_ON = "2026-07-02";
const AFTER_THE_MONTH = "2026-08-01";

/** What people type. */
const CHECKS = { online: 4500, offline: [3000, 5950] };
/**
 * Two of these are also written out by hand: 1 500 in the headline of the approved expense, 10 000
 * in the check of the saved city plan.
 */
const [BONUS, EXPENSE, PLAN] = [300, 1500, 10_000];
const TENGE = { takings: 80_000, plan: 70_000 };

/** What a day of Северогорск comes to: a newcomer earns 40% of 12 000 and more, the leader has 30% of the net, the regional manager 5%. */
function dayMoney({ takings, bonus, expense }: Record<"takings" | "bonus" | "expense", number>) {
  // The rate is fixed and not chosen by the takings, so the checks must add up to at least 12 000
  // for the expected sums to hold. Here 13 450 gives 5 380.
  const pay = takings * 0.4;
  // The bonus comes off before the shares are taken, so it lowers the leader's and the regional
  // manager's money too. With a bonus of 300 the net falls from 6 570 to 6 270.
  const net = takings - pay - bonus - expense;
  // Each share is rounded to a whole rouble by itself, and the transfer is what remains, so the
  // three always add up to the net. For a net of 6 570 they are 1 971, 329 (from 328.5) and 4 270.
  const [leader, regional] = [Math.round(net * 0.3), Math.round(net * 0.05)];
  return {
    takings,
    pay,
    bonus,
    expense,
    net,
    leader,
    regional,
    transfer: net - leader - regional,
    payout: pay + bonus,
  };
}

type DayMoney = ReturnType<typeof dayMoney>;

/**
 * The sum starts from the first offline check, so that list must not be empty: reduce without an
 * initial value throws on an empty array. 4 500 + 3 000 + 5 950 = 13 450.
 */
const takings = CHECKS.online + CHECKS.offline.reduce((sum, amount) => sum + amount);
/**
 * The bonus is typed only in the evening, so until then the screens are compared with a day
 * without it: net 6 570, transfer 4 270, payout 5 380.
 */
const RUNNING = dayMoney({ takings, bonus: 0, expense: EXPENSE });
/**
 * The same day after the bonus: net 6 270, leader 1 881, regional manager 314, transfer 4 075,
 * payout 5 680.
 */
const CLOSED = dayMoney({ takings, bonus: BONUS, expense: EXPENSE });

/** Аксай counts in tenge: a staff photographer earned 45%, the leader has 35% of the rest, the regional manager 5%. */
const TENGE_NET = TENGE.takings * 0.55;
/**
 * What is left after 35% and 5%. From 80 000 the net is 44 000 and the transfer 26 400.
 */
const TENGE_TRANSFER = TENGE_NET * 0.6;

/** By what it is searched for: each step's headline, and who took it. */
const HISTORY: Record<string, [headline: string, who: string][]> = {
  [NAME]: [
    [`Добавили лид: ${NAME}`, "Лидия Нестерова"],
    [`Записали на собеседование: ${NAME}`, "Лидия Нестерова"],
    [`Изменили собеседование: ${NAME}`, "Ольга Громова"],
    [`Добавили сотрудника: ${NAME}`, "Ольга Громова"],
    [`Приняли кандидата на работу: ${NAME}`, "Ольга Громова"],
    [`Создали аккаунт: ${NAME}`, "Виктор Лерант"],
    [`Добавили чек: ${NAME}`, NAME],
    [`Отметили выплату: ${NAME}`, "Ольга Громова"],
  ],
  "план дня": [["Изменили план дня: 02.07.2026", "Ольга Громова"]],
  "Бумага для принтера": [["Добавили расход", "Ольга Громова"]],
  "одобрили расход": [["Одобрили расход: Прочее · 1\\s500\\s₽", "Глеб Зорвика"]],
  "рабочий день": [["Сохранили рабочий день: 02.07.2026", "Ольга Громова"]],
  "отправку денег": [["Отметили отправку денег", "Роман Юрьев"]],
  "закрыли месяц": [["Закрыли месяц", "Глеб Зорвика"]],
};

/** "13 450 ₽" in any spaces, with or without kopecks, and not a part of a longer number. Tables leave the sign out. */
function money(amount: number, sign: "₽" | "₸" | "" = "₽"): RegExp {
  // Puts a whitespace pattern before every group of three digits counted from the end, so 13450
  // becomes 13\s450 while 300 stays as it is. It expects a whole amount.
  const digits = String(amount).replace(/\B(?=(\d{3})+$)/g, "\\s");
  // The look-behind keeps 300 from matching inside 1 300. On the right the currency sign ends the
  // number, and without a sign the look-ahead refuses a further digit.
  return new RegExp(`(?<!\\d\\s?)${digits}(,00)?${sign ? `\\s${sign}` : "(?!\\s?\\d)"}`);
}

/** The nearest element around a caption that says more than the caption: its figure. */
function figure(place: Page | Locator, caption: string): Locator {
  // The path finds an element whose whole text is the caption, then climbs to the first ancestor
  // with any other text. The caption goes into the path inside double quotes, so it must contain
  // none itself.
  return place
    .locator(`xpath=.//*[normalize-space() = "${caption}"]/ancestor::*[normalize-space() != "${caption}"][1]`)
    .filter({ visible: true })
    .first();
}

/**
 * The keys are captions as the screen writes them. Each is also the assertion's message, so a
 * failure names the figure that differs.
 */
async function shows(place: Page | Locator, sums: Record<string, number>): Promise<void> {
  for (const [caption, amount] of Object.entries(sums)) {
    await expect(figure(place, caption), caption).toContainText(money(amount));
  }
}

async function goTo(page: Page, screen: string): Promise<void> {
  // Several people's pages stay open at once, so the one about to be used is brought forward
  // first.
  await page.bringToFront();
  // The name must match exactly, or a short one such as "Дир" would also fit any longer link that
  // contains it.
  await page.locator(".sidebar").getByRole("link", { name: screen, exact: true }).click();
}

interface Desks {
  manager: Page;
  regional: Page;
  director: Page;
}

/** The same day on every screen that tells of it. Each adds up the month, too, and the month has no other day. */
async function everyScreenShows({ manager, regional, director }: Desks, day: DayMoney, isSent = false): Promise<void> {
  await goTo(manager, "Главная");
  // "К отправке" is looked for here only until the transfer is marked as sent. Spreading false
  // adds nothing, so the caption then drops out of the list.
  await shows(manager, { "Факт сети": day.takings, Чистыми: day.net, ...(!isSent && { "К отправке": day.transfer }) });

  await goTo(manager, "Сводные");
  const line = manager.locator(`#summaryTable tr[data-date="${WORKS_ON}"]`);
  const cells = ["sum", "salary", "expense", "net", "admin", "regional", "transfer"];
  // Paired with the cells by position, so both lists must keep the same order. The salary column
  // is the pay without the bonus, while the net has the bonus already taken off.
  const amounts = [day.takings, day.pay, day.expense, day.net, day.leader, day.regional, day.transfer];
  // The day's row and the month's total must agree cell by cell, which holds only while the month
  // has a single day's work in this city.
  for (const row of [line, manager.locator("#summaryTable .ledger-total")]) {
    for (const [place, cell] of cells.entries()) {
      await expect(row.locator(`[data-col="${cell}"]`), cell).toContainText(money(amounts[place] ?? 0, ""));
    }
  }

  await goTo(manager, "Анализ");
  await shows(manager, { "Сбор за месяц": day.takings, "В кассу": day.net, "Начислено фотографам": day.pay });

  await goTo(regional, "Регион");
  await regional.getByRole("tab", { name: "Сводные" }).click();
  // Unlike on the manager's main screen, the sum to send is expected here after the transfer as
  // well as before it.
  await shows(regional, {
    "Оборот региона": day.takings,
    "Чистая региона": day.net,
    "К отправке": day.transfer,
    "ЗП регионала": day.regional,
  });

  await goTo(director, "Дир");
  await director.getByRole("tab", { name: "Сводка" }).click();
  await shows(director, { "Оборот месяца": day.takings, Чистая: day.net, Отправка: day.transfer });
  await director.getByRole("tab", { name: "Зарплаты" }).click();
  // These two sums are looked for anywhere in the main area, not beside a caption.
  await expect(director.locator("main")).toContainText(money(day.leader));
  await expect(director.locator("main")).toContainText(money(day.regional));
}

async function readDownload(page: Page, press: () => Promise<void>): Promise<string> {
  // The wait begins before the press. Begun after it, it could miss a download that starts at
  // once.
  const downloading = page.waitForEvent("download");
  await press();
  return readFile(await (await downloading).path(), "utf8");
}

/** A day closes only once its plan says who has not come. */
async function markAbsentees({ city, date }: OpenDay, owner: ApiClient): Promise<void> {
  const path = "/api/operations/day-plan";
  // Called anew for each write below, so the plan's revision is the current one and not the one
  // from before the previous write.
  const read = async () => (await owner.get<DayPlanReply>(`${path}?city=${city}&date=${date}`)).body;
  for (const { id, revision, actual, outcome } of (await read()).roster) {
    // Whoever has started, or already has an outcome, is left as they are.
    if (actual.started || outcome) continue;
    const payload = { rowId: id, expectedRowRevision: revision, outcome: "no_show" };
    // A write names two revisions: the row's own, from the first reading of the roster, and the
    // plan's, read just before the write.
    const expectedPlanRevision = (await read()).header.revision;
    const marked = await owner.post(path, { city, date, command: "set_outcome", payload, expectedPlanRevision });
    expect(marked).toMatchObject({ status: 200 });
  }
}

/** Months close in order, each after its days. */
async function closeMonthsBefore(month: string, owner: ApiClient): Promise<void> {
  const closure = "/api/dir/month-closure";
  const statusOf = async (each: string) =>
    (await owner.get<MonthClosureStatus>(`${closure}?month=${each}&preview=1`)).body;
  // The server names an earlier month that is still open. When there is none, the recursion ends,
  // and the month passed in is itself left open for the director.
  const { earlierOpen } = await statusOf(month);
  if (!earlierOpen) return;
  // The days to be closed are those of the earlier month, so its own status is asked for as well.
  const { preconditions } = await statusOf(earlierOpen);
  for (const day of preconditions.open_days) {
    // The absentees come first, as the commit that follows needs a plan with nobody left
    // undecided.
    await markAbsentees(day, owner);
    expect(await owner.post("/api/work-day/commit", { ...day, status: "closed" })).toMatchObject({ status: 200 });
  }
  expect((await owner.post(closure, { month: earlierOpen })).status).toBe(200);
  // Starts again from the same target month, so any number of open months is worked through until
  // no earlier one is reported.
  return closeMonthsBefore(month, owner);
}

// The server's clock starts in the afternoon of 30 June, and each setClock below moves it forward.
// The steps rely on that order.
test.use({ actionTimeout: 20_000, serverOptions: { now: `${HIRED_ON}T15:10:00+03:00` } });

test("a lead becomes a photographer whose first day is the same money on every screen", async ({ app }) => {
  // The whole story is one test with many pages and deliberate pauses, so it gets ten minutes.
  test.setTimeout(600_000);

  await test.step("the recruiter enters a lead and books the interview", async () => {
    const page = await app.open("recruiter", { route: "leads" });
    await page.locator("#addLeadButton").click();
    const form = page.locator("#leadForm");
    await form.getByLabel("Имя").fill(NAME);
    await form.getByLabel("Телефон", { exact: true }).fill("+7 900 111-22-33");
    await form.getByRole("button", { name: "Avito" }).click();
    await form.getByRole("button", { name: "Сохранить" }).click();
    const lead = page.getByRole("group", { name: NAME });
    await expect(lead).toBeVisible();
    // Nobody presses a row that has come only now.
    await sleep(500);
    await lead.getByRole("button", { name: "Записать на собес" }).click();
    await page.locator("#interviewDialog [name=time]").fill("16:00");
    await button(page, "Записать").click();
    // Waits for the booking to show on the lead before the clock moves on and the manager looks
    // for the interview.
    await expect(lead.getByLabel("Статус лида")).toHaveValue("scheduled");
  });

  // Half an hour past the 16:00 booked above, so the candidate can be marked as having come.
  await app.setClock(`${HIRED_ON}T16:30:00+03:00`);
  await test.step("the manager meets and hires the candidate", async () => {
    const page = await app.open("manager", { route: "interviews" });
    await page.locator("#interviewSearch").fill(NAME);
    await page.locator("main").getByRole("button", { name: NAME }).click();
    // The same pause as with the lead: what is pressed next has only just appeared.
    await sleep(500);
    await button(page, "Пришёл").last().click();
    await sleep(500);
    await button(page, "Оформить сотрудника").last().click();
    const card = page.locator("dialog[open]");
    await card.getByLabel("Уровень").selectOption("N");
    // The hire date is the first working day, two days after the day on which the form is filled
    // in.
    await card.getByRole("textbox", { name: "Дата найма" }).last().fill("02.07.2026");
    await card.getByRole("button", { name: "Сохранить" }).click();
    await expect(page.getByText("В команде")).toBeVisible();
  });

  // The step returns the newcomer's page, still signed in, and the later steps go on using it as
  // the phone.
  const phone = await test.step("the owner gives a login, and the newcomer's phone opens the cabinet", async () => {
    const owner = await app.open("owner", { route: "settings" });
    await openSettingsTab(owner, "Команда и доступы");
    await button(owner, "Логины и пароли").click();
    const dialog = owner.locator("#securityOfflineDialog");
    // The option is chosen by its full label, so the name, the city and the kind of access must
    // all read exactly so.
    await dialog.getByLabel("Действие").selectOption(`${NAME} · Северогорск · Логин/пароль`);
    await dialog.getByLabel("Логин", { exact: true }).fill("zoya");
    await dialog.getByLabel("Новый пароль").fill(FIRST_PASSWORD);
    await button(owner, "Сохранить предложение").click();
    await button(owner, "Закрыть").last().click();
    // The login must be in the list before the newcomer tries it on the other device.
    await expect(owner.locator("#accessList")).toContainText("@zoya");

    const page = await app.device(undefined, { phone: true });
    await page.goto("/");
    await page.getByLabel("Логин").fill("zoya");
    await page.getByLabel("Пароль", { exact: true }).fill(FIRST_PASSWORD);
    await button(page, "Войти").click();
    // The first login leads to a change of password, which asks for the one just used. The cabinet
    // is expected only after that.
    await page.getByLabel("Текущий пароль").fill(FIRST_PASSWORD);
    await page.getByLabel("Новый пароль", { exact: true }).fill(OWN_PASSWORD);
    await page.getByLabel("Повтори новый пароль").fill(OWN_PASSWORD);
    await button(page, "Сменить пароль").click();
    // It is still 30 June and no shift has been planned for the newcomer, so the cabinet has none
    // to show.
    await expect(page.getByText("Сегодня без выхода")).toBeVisible();
    return page;
  });

  await app.setClock(`${WORKS_ON}T09:30:00+03:00`);
  // Opened after the clock has moved, so that it starts on the working day. This page serves the
  // manager to the end of the story.
  const manager = await app.open("manager", { route: "today" });
  await test.step("the manager plans the first day, which the newcomer sees", async () => {
    await button(manager, "План и состав этого дня").click();
    const plan = manager.locator("#dayPlanDialog");
    await plan.getByLabel(`${NAME}: начало`).fill("10:00");
    await plan.getByLabel(`${NAME}: конец`).fill("21:00");
    await plan.getByLabel(`${NAME}: точка`, { exact: true }).fill("Набережная");
    await plan.getByLabel(`${NAME}: план`).fill(String(PLAN));
    // With 0 here and 10 000 in the next field, the saved plan of the city must come to 10 000.
    await plan.locator("[name=teamPlan]").fill("0");
    await plan.locator("[name=pdPlan]").fill(String(PLAN));
    await expect(plan.locator("[data-dp-city-plan] summary")).toContainText(/Сохранено\s*10\s000\s₽/);
    // The editor is closed only after it reports the save, so the phone's reload below finds the
    // finished plan.
    await expect(plan).toContainText("Изменения сохранены");
    await closePlanEditor(manager);

    // The phone has been open since 30 June. The reload brings it to the new day and its plan.
    await phone.reload();
    await expect(phone.getByText("10:00 — 21:00")).toBeVisible();
    await expect(figure(phone, "Личный план на сегодня")).toContainText(money(PLAN));
  });

  await test.step("the newcomer records checks, two of them without a network", async () => {
    const record = async (amount: number) => {
      await phone.locator("#checkAmountInput").fill(String(amount));
      // Nobody types a sum sooner.
      await sleep(500);
      await button(phone, "Пробить").click();
    };
    await button(phone, "Пробить первый чек").click();
    await record(CHECKS.online);
    // The online check must be counted before the network goes, or it too could end up in the
    // queue.
    await expect(phone.locator("#homeTakings")).toHaveText(money(CHECKS.online));
    // Cuts off the phone's browser context alone. The other people's pages keep their network.
    await phone.context().setOffline(true);
    for (const [place, amount] of CHECKS.offline.entries()) {
      // Sooner, it would pass for a second press in the sheet that has just closed.
      await sleep(500);
      await button(phone, "Пробить чек").click();
      await record(amount);
      // The queue is expected to grow by one with each check: 1 after the 3 000, 2 after the 5
      // 950.
      await expect(phone.locator("#pwaSyncChip")).toHaveText(`Офлайн · ${place + 1} в очереди`);
    }
    await phone.context().setOffline(false);
    // The total is 13 450 only if both queued checks arrived and neither was counted twice.
    await expect(phone.locator("#homeTakings")).toHaveText(money(takings));
    // 40% of 13 450 is 5 380, and the expense does not touch it.
    await expect(phone.locator("#homeEarned")).toHaveText(money(RUNNING.pay));
  });

  // Opened before the expense exists, so the director has to press "Обновить" below to see it.
  const director = await app.open("director", { route: "approvals" });
  await test.step("the manager enters an expense, and the director approves it", async () => {
    await goTo(manager, "Расход");
    await manager.locator("#financeAdd").click();
    const form = manager.locator("#expenseDialog");
    await form.locator("[name=amount]").fill(String(EXPENSE));
    await form.getByLabel("Комментарий").fill("Бумага для принтера");
    await button(manager, "Сохранить").click();
    // A hidden form shows that the expense went through, so the director's refresh comes only
    // after it.
    await expect(form).toBeHidden();
    await button(director, "Обновить").click();
    const card = director.getByRole("group", { name: "Бумага для принтера" });
    await expect(card).toBeVisible();
    // Nobody presses a row that has come only now.
    await sleep(500);
    await card.getByRole("button", { name: "Одобрить" }).click();
    await expect(card.getByRole("button", { name: "Одобрен", exact: true })).toBeDisabled();
  });

  const regional = await app.open("regional", { route: "regional" });
  const desks = { manager, regional, director };
  // The expense is already approved and the bonus not yet given, so the net to be seen is 6 570.
  await test.step("while the day runs, every screen tells the same money", () => everyScreenShows(desks, RUNNING));

  await test.step("a colleague works in the tenge city", async () => {
    const page = await app.open("regional2", { route: "today" });
    await page.locator("#citySwitcherButton").click();
    await page.locator(".menu").getByText("Аксай").filter({ visible: true }).click();
    // The city before had no plan either.
    await expect(page.locator("#citySwitcherButton")).toContainText("Аксай");
    await expect(page.locator("#planInput")).toHaveValue("");
    await page.locator("#planInput").fill(String(TENGE.plan));
    await page.locator("#addRowButton").click();
    const row = page.locator(".beta-row");
    // The name goes in first, because the label of the takings field below is made from it.
    await row.locator('[data-field="employee"]').fill("Елена Серова");
    const shift = {
      Начало: "11:00",
      Конец: "21:00",
      Точка: "Причал",
      Камера: "Canon 650D",
      "Елена Серова: сбор": `${TENGE.takings}`,
    };
    // Fields are filled in the order in which they are written above, each found by its exact
    // label.
    for (const [field, value] of Object.entries(shift)) await row.getByLabel(field, { exact: true }).fill(value);
    // Leaves the last field, so that its value is taken in before the figure is read.
    await page.keyboard.press("Tab");
    await expect(figure(page, "Отправка")).toContainText(money(TENGE_TRANSFER, "₸"));
    // This day is closed too, so the later rouble totals are checked with finished tenge work
    // beside them.
    await closeTheDay(page);
  });

  // Twenty minutes after the shift's planned end, so the day can be closed with 21:00 as its last
  // hour.
  await app.setClock(`${WORKS_ON}T21:20:00+03:00`);
  await test.step("the manager gives a bonus, closes the day and pays", async () => {
    await goTo(manager, "Рабочий день");
    // The card is unfolded first to reach the fields filled below.
    await cardOf(manager, NAME).locator("[data-beta-toggle]").click();
    await fieldOf(manager, NAME, "bonus").fill(String(BONUS));
    await cardOf(manager, NAME).getByLabel("Конец", { exact: true }).fill("21:00");
    await cardOf(manager, NAME).getByLabel("Камера", { exact: true }).fill("Sony A58");
    await manager.keyboard.press("Tab");
    // The new figures are expected before the day is closed: 6 270, 1 881 and 4 075.
    await shows(manager, { "Чистыми в кассу": CLOSED.net, Админ: CLOSED.leader, Отправка: CLOSED.transfer });
    await closeTheDay(manager);

    await goTo(manager, "Зарплата");
    const row = manager.getByRole("row").filter({ hasText: NAME });
    // The payout joins pay and bonus: 5 380 + 300 = 5 680. The cell has no currency sign, hence
    // the empty one.
    await expect(row).toContainText(money(CLOSED.payout, ""));
    await button(manager, `Выплатить ${NAME}`).click();
    // The first press opens a dialog, and the payment is made by the button inside it.
    await manager.getByRole("dialog").getByRole("button", { name: "Выплатить" }).click();
    await expect(row).toContainText("Выплачено");
  });

  await test.step("the regional manager marks the transfer", async () => {
    await goTo(regional, "Регион");
    await regional.getByRole("tab", { name: "Рабочий день" }).click();
    await button(regional, "Ждёт отправки").first().click();
    await expect(button(regional, "Отправлено")).toBeVisible();
  });

  await test.step("after the closing every screen, file and the cabinet tell the new money, without the tenge", async () => {
    // The transfer has been marked by now, so the manager's main screen is no longer asked for a
    // sum to send.
    await everyScreenShows(desks, CLOSED, true);
    await goTo(manager, "Сводные");
    const summary = await readDownload(manager, () => button(manager, "CSV").click());
    // The file writes numbers without spaces, so the total line must hold ;4075. The semicolon
    // keeps the tail of a longer number from passing.
    expect(summary.split("\r\n").find((line) => line.startsWith("Итого"))).toContain(`;${CLOSED.transfer}`);
    await goTo(manager, "Зарплата");
    const payroll = await readDownload(manager, async () => {
      // The menu has to be opened before its CSV item can be pressed, and both presses happen
      // while the download is awaited.
      await manager.getByText("Экспорт", { exact: true }).click();
      await manager.locator('[data-payroll-export="csv"]').click();
    });
    expect(payroll.split("\r\n").find((line) => line.includes(NAME))).toContain(`;${CLOSED.payout}`);

    await phone.bringToFront();
    await button(phone, "Открыть меню").click();
    await phone.locator("#portalTabs").getByRole("button", { name: "Статистика" }).click();
    // Here "ЗП" is the pay alone, 5 380, with the bonus of 300 beside it and 5 680 to be paid.
    await shows(phone, { "К выплате": CLOSED.payout, ЗП: CLOSED.pay, Бонус: CLOSED.bonus });

    await goTo(director, "Главная");
    // The tenge takings stand on the director's screen in their own currency, while the network's
    // total stays at 13 450 roubles.
    await expect(director.locator("main")).toContainText(money(TENGE.takings, "₸"));
    await shows(director, { "Факт сети": CLOSED.takings });
  });

  await app.setClock(`${AFTER_THE_MONTH}T11:00:00+03:00`);
  // Done through the server's interface and not on screen. It must come before the director's
  // step, since July cannot close while an earlier month is open.
  await closeMonthsBefore("2026-07", app.api("owner"));
  await test.step("the director closes the month, whose totals are that one day's", async () => {
    // The page was loaded on 2 July, so it is reloaded to start from the new date and the closed
    // months.
    await director.reload();
    await goTo(director, "Дир");
    await director.getByRole("tab", { name: "Финансы" }).click();
    await button(director, "Закрыть Июль 2026").click();
    const dialog = director.locator("#mclDialog");
    // In this dialog "ЗП" includes the bonus: 13 450 − 5 680 − 1 500 = 6 270.
    await shows(dialog, { Оборот: CLOSED.takings, ЗП: CLOSED.payout, Чистая: CLOSED.net });
    // This row's share is 60% of the transfer: 2 445 of 4 075.
    await expect(dialog.getByRole("row", { name: "Лерант" })).toContainText(money(CLOSED.transfer * 0.6));
    await button(director, "Закрыть месяц").click();
    await expect(director.locator("main")).toContainText("Июль 2026 закрыт 01.08.2026 · Глеб Зорвика");
  });

  await test.step("the history names every step and who took it", async () => {
    const owner = await app.open("owner", { route: "history" });
    for (const [search, steps] of Object.entries(HISTORY)) {
      await owner.locator("#historySearch").fill(search);
      for (const [headline, who] of steps) {
        // Headlines are used as pattern source, which is why spaces in sums are written \\s in
        // HISTORY. The distances are limited so that a headline is matched with the author close
        // after it and not with one far down the list.
        await expect(owner.locator("main")).toContainText(new RegExp(`${headline}[^]{0,120}?Автор:[^]{0,40}?${who}`));
      }
    }
  });
});
