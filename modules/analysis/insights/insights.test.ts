/*
 * Checks the insights tab from two sides. The first tests mount the whole screen on an in-process
 * server, hold or refuse chosen replies, and read the figures back from the painted panels. The
 * later ones pass handmade shifts and days straight to the calculations behind the panels. Where
 * the very first read has to fail or wait, the server is started and switched before the screen is
 * mounted.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import type { AnalysisShift } from "../../../contracts/analysis";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { dayOfCells, type MonthSheet } from "../month/sheet";
import { sharesOf } from "./money";
import { pointChanges, spreadsOf } from "./people";
import { bestPairs, weeksOf } from "./time";

const TAB = "analysis?tab=insights";
const INSIGHTS_READ = { path: /^\/api\/analysis\/insights/ };
const JUNE_READ = { path: /^\/api\/analysis\?.*month=2026-06/ };

/**
 * Keeps nothing but digits, so "1 234" with any sign or spacing around it reads as 1234. A minus
 * or a decimal point would be lost too, and a text without digits gives 0.
 */
const numberIn = (text = "") => Number(text.replace(/\D/g, ""));
/**
 * Finds a panel by its exact heading. `undefined` means it is not painted, which several tests
 * rely on to prove that something is absent.
 */
const panelOf = (title: string) =>
  [...document.querySelectorAll("#analysisPage .panel")].find(
    (panel) => panel.querySelector("h3")?.textContent?.trim() === title,
  );
const figureOf = (title: string) => numberIn(panelOf(title)?.querySelector(".figure")?.textContent ?? "");
const GOAL = "Оценочная сумма планов города";
/** Add-on sales count towards it, and not in the takings: the month has so many, and no check changes them. */
const ADDON_SALES = 30_100;
/**
 * While the panel is missing this is -30100, not 0, so it cannot match another missing figure,
 * which reads as 0, and end a poll too early.
 */
const goal = () => figureOf(GOAL) - ADDON_SALES;
const fold = (id: string) => document.querySelector<HTMLElement>(`[data-insights-section=${id}]`)?.click();

beforeEach(() => page.viewport(1440, 900));

it("an opened section stays open after a reload, and its goal follows every check", async () => {
  const { server } = await mountScreen(TAB, "manager");
  // The section starts folded, and the panels of a folded section are not in the page.
  expect(panelOf(GOAL)).toBeUndefined();
  fold("money");
  await expect.poll(() => goal()).toBe(figureOf("Траектория месяца"));

  // A second mount on the same server stands for opening the page again. Nothing is unfolded this
  // time, so the goal can be found only if the open section was remembered.
  const { reload } = await mountScreen(TAB, "manager", { server });
  await expect.poll(() => goal()).toBe(figureOf("Траектория месяца"));
  const before = goal();
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  await expect.poll(() => goal()).toBe(before + 500);

  // What was shown outlives a failure.
  const refused = server.switches.refuse(INSIGHTS_READ, 500);
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  await refused.hit;
  // The trajectory follows the month's sheet, which was read, and so has both checks: 500 + 500.
  // The goal comes from the insights, whose read was refused, and stays at the first 500.
  await expect.poll(() => figureOf("Траектория месяца")).toBe(before + 1000);
  expect(goal()).toBe(before + 500);
  refused.off();
  // Reloads at each attempt, because the goal moves only when the insights are read again.
  await expect.poll(() => reload().then(() => goal())).toBe(before + 1000);
});

it("a check that comes while the goal is still on its way is in it", async () => {
  const server = startInProcess();
  const slow = server.switches.holdReply(INSIGHTS_READ);
  const { reload } = await mountScreen(TAB, "manager", { server });
  fold("money");
  // Waiting for the request to arrive puts the check between the question and its answer, which is
  // the very case under test.
  await slow.hit;
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  slow.off();
  await expect.poll(() => goal()).toBe(figureOf("Траектория месяца"));
});

it("without the insights or the month before, what remains is shown, and «Повторить» brings the rest", async () => {
  const server = startInProcess();
  const refused = server.switches.refuse(INSIGHTS_READ, 500);
  const before = server.switches.refuse(JUNE_READ, 500);
  const { reload } = await mountScreen(TAB, "manager", { server });
  for (const id of ["money", "people"]) fold(id);
  const retry = () => document.querySelector<HTMLElement>("[data-insights-retry]");
  await expect.poll(retry).not.toBeNull();
  // These two panels are made from the current month's sheet alone, so neither refusal may take
  // them away.
  expect([panelOf("Экономика месяца"), panelOf("Стабильность")]).not.toContain(undefined);
  await expect.poll(() => panelOf("Точки · месяц к месяцу")).toBeUndefined();
  refused.off();
  retry()?.click();
  await expect.poll(() => panelOf("Рекорды города")).not.toBeUndefined();
  // Once the insights have arrived, the notice goes, and its button with it.
  expect(retry()).toBeNull();
  // Not with every painting, but with the next live change.
  expect(server.switches.requests(JUNE_READ)).toHaveLength(1);
  before.off();
  await reload();
  await expect.poll(() => panelOf("Точки · месяц к месяцу")).not.toBeUndefined();
});

it("last month, which is still being corrected, is read again once it is five minutes old", async () => {
  const { server, reload } = await mountScreen(TAB, "manager");
  fold("people");
  const comparison = () => panelOf("Точки · месяц к месяцу")?.textContent;
  await expect.poll(comparison).toContain("%");
  const before = comparison();
  const day = { city: "severogorsk", date: "2026-06-02" };
  const { post } = server.api("owner");
  // The statuses are checked so that a refused correction fails here, and not later as a
  // comparison that does not change.
  expect((await post("/api/work-day/reopen", { ...day, reason: "Нашёлся чек" })).status).toBe(200);
  const found = { client_key: "found", employee_name: "Вера Зимина", location_name: "Набережная", revenue: 70_000 };
  expect((await post("/api/work-day/shift", { ...day, ...found })).status).toBe(200);
  await reload();
  // Still the single request from the start: June is too fresh for this reload to ask again.
  expect(server.switches.requests(JUNE_READ)).toHaveLength(1);
  // 301 000 ms is one second more than five minutes.
  vi.setSystemTime(Date.now() + 301_000);
  await reload();
  await expect.poll(comparison).not.toBe(before);
});

/**
 * Fills in the fields these calculations need and casts the rest away. `rest` is spread last, so a
 * test can override any default, such as the point or the share of an exit.
 */
function shift(date: string, revenue: number, rest: Partial<AnalysisShift> = {}): AnalysisShift {
  const who = { employeeName: "А", employeeKey: "а", pointName: "Т", pointKey: "т", exits: 1, isCurrent: false };
  return { date, revenue, ...who, ...rest } as AnalysisShift;
}

/**
 * Repeats the whole group: `times(3, a, b)` gives six entries, a and b in turn. They are the same
 * objects, not copies.
 */
const times = (count: number, ...shifts: AnalysisShift[]) => Array.from({ length: count }, () => shifts).flat();

it("the steadiest come first; a running exit, a nameless row and a tiny mean are left out", () => {
  const person = (employeeKey: string, ...takings: number[]) =>
    takings.map((revenue) => shift("2026-07-01", revenue, { employeeKey }));
  // Four of the five have a mean of 1000 and differ in spread or in name; "small" is perfectly
  // steady, but its mean of 499 is too low. The running exit with 0 would spoil the record of
  // "rock" if it counted: five exits in the result show that it does not.
  const shifts = [
    ...person("swing", 500, 1500, 500, 1500, 1000),
    ...person("rock", 1000, 1000, 1000, 1000, 1000),
    ...person("middle", 900, 1100, 900, 1100, 1000),
    ...person("small", 499, 499, 499, 499, 499),
    ...person("-", 1000, 1000, 1000, 1000, 1000),
    shift("2026-07-16", 0, { employeeKey: "rock", isCurrent: true }),
  ];
  expect(spreadsOf(shifts).map(({ key, exits }) => [key, exits])).toEqual([
    ["rock", 5],
    ["middle", 5],
    ["swing", 5],
  ]);
});

it("points are compared by their finished days, a past month as a whole", () => {
  const at = (pointKey: string) => ({ pointKey });
  const june = [
    shift("2026-06-10", 100),
    shift("2026-06-11", 900),
    shift("2026-06-02", 50, at("gone")),
    shift("2026-06-01", 30, at("resting")),
    shift("2026-06-29", 30, at("resting")),
    shift("2026-06-03", 20, at("back today")),
  ];
  const pointShifts = [
    shift("2026-07-01", 150),
    shift("2026-07-02", 20, at("new")),
    shift("2026-07-11", 5),
    shift("2026-07-11", 5, at("back today")),
  ];
  const changes = (todayDate: string) => pointChanges({ month: "2026-07", todayDate, pointShifts } as MonthSheet, june);
  const known = { isNew: false, isGone: false };
  // On 11 July the finished days are 1 to 10, so June is cut at the 10th as well: its 900 of the
  // 11th is left out, and so is today's 5. "resting" has 30 from 1 June, and its start on 29 June,
  // though outside the compared days, keeps it from counting as gone. "back today" is not gone
  // either, yet its takings of today are not in `now`.
  expect(changes("2026-07-11")).toEqual([
    { ...known, key: "т", now: 150, before: 100 },
    { ...known, key: "gone", now: 0, before: 50, isGone: true },
    // It was seen twelve days ago.
    { ...known, key: "resting", now: 0, before: 30 },
    { ...known, key: "new", now: 20, before: 0, isNew: true },
    { ...known, key: "back today", now: 0, before: 20 },
  ]);
  // On the first of the month no day is finished, so there is nothing to compare.
  expect(changes("2026-07-01")).toEqual([]);
  // By August all of July is finished: 150 + 5 against the whole of June, 100 + 900.
  expect(changes("2026-08-01")[0]).toEqual({ ...known, key: "т", now: 155, before: 1000 });
});

it("weeks are ranked by their average day, of equal ones the earlier, and the running one not yet", () => {
  // The days fall into four weeks with averages of 100, 100, 55 and 50. The first two tie, and the
  // earlier one is best.
  const days = Object.entries({ "01": 100, "07": 100, "08": 100, "15": 30, "16": 80, "22": 50 }).map(([day, takings]) =>
    dayOfCells(["", 1, 0, 0, 0, 0, 0, 0, 5, takings], { date: `2026-07-${day}`, isClosed: true }),
  );
  const ranks = (todayDate: string) => weeksOf({ days, todayDate }).map(({ rank }) => rank);
  // On 22 July the last week is still running, so the third is the weakest with 55; a month later
  // the fourth takes its place with 50.
  expect(ranks("2026-07-22")).toEqual(["best", undefined, "weakest", undefined]);
  expect(ranks("2026-08-22")).toEqual(["best", undefined, undefined, "weakest"]);
});

it("a pair of point and weekday counts by takings per exit, with the parts of routes", () => {
  const half = { exits: 0.5, pointName: "Р", pointKey: "р" };
  // Six halves make 3 exits and 3000 in takings, so 1000 per exit, ahead of 900 although each row
  // holds just 500. The pair with 9000 has too few exits at 2, and the nameless point is left out
  // despite its 5000.
  const shifts = [
    ...times(6, shift("2026-07-01", 500, half)),
    ...times(3, shift("2026-07-02", 900), shift("2026-07-03", 800)),
    ...times(2, shift("2026-07-04", 9000)),
    ...times(3, shift("2026-07-05", 5000, { pointName: "", pointKey: "-" })),
  ];
  expect(bestPairs(shifts).map(({ weekday, exits, perExit }) => [weekday, exits, perExit])).toEqual([
    [2, 3, 1000],
    [3, 3, 900],
    [4, 3, 800],
  ]);
});

// In the second case pay and cash make 110, so the rest stops at 0 instead of falling to -10.
it.each([
  [42, 50, { pay: 42, rest: 8, cash: 50 }],
  [70, 40, { pay: 70, rest: 0, cash: 40 }],
])("of 100, %s for pay and %s for the cash desk leave %j", (pay, net, shares) => {
  expect(sharesOf({ takings: 100, pay, net })).toEqual(shares);
});
