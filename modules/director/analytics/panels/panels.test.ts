/*
 * Checks the analytics panels through their rendered text, and a few of the day calculations
 * directly. One sample summary is read from an in-process server, and small builders reshape
 * copies of it into months and cities with round numbers. These go into a model of a June seen on
 * its 15th, a panel renders the model, and the words of the chosen elements are compared with the
 * expected ones. Most cases can so be worked out by hand from takings of 100 a day.
 */
import { expect, it } from "vitest";
import type { DirectorSummary, InventoryAuditRow } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { datesOfMonth } from "../../../../lib/domain/calendar";
import { startInProcess } from "../../../../server/in-process";
import { forecastCorridor, idleCities, runningTotals } from "../day-figures";
import type { Analytics, MonthFigures } from "../model";
import { adPaybackHtml } from "./ad-payback";
import { cityShiftHtml, concentrationHtml, idleCostHtml } from "./cities";
import { decadesHtml, monthCompareHtml } from "./comparisons";
import { recordsHtml, weekdaysHtml } from "./days";
import { expenseStructureHtml, monthsTrendHtml } from "./months";
import { stockTakesHtml } from "./stock-takes";

/**
 * Read once, before any test is registered, and shared by them all. The builders spread it into
 * new objects and don't write to it, which keeps the tests independent of their order.
 */
const { body: sample } = await startInProcess().api("owner").get<DirectorSummary>("/api/dir-summary?month=2026-07");

/** Every day takes 100 and spends 10, unless the first days' takings are given: then the rest are empty. */
function monthOf(month: string, takings?: number[]): MonthFigures {
  const days = datesOfMonth(month).map((date, place) => {
    // The place in the list is the day: the first number belongs to the 1st. Days past the end of
    // the list take nothing.
    const oborot = takings ? (takings[place] ?? 0) : 100;
    return { ...sample.totals, date, openCities: [], oborot, expense: 10 };
  });
  // Just the days are replaced. The cities and key figures remain those of the sample, so a test
  // about them has to set its own.
  return { ...sample, days };
}

function withCities(turnovers: Record<string, number>): MonthFigures {
  const byCity = Object.entries(turnovers).flatMap(([city, oborot]) => {
    // One city is always in tenge, so that tests can show it being left out of shares among rouble
    // cities.
    const currencyCode = city === "Аксай" ? "KZT" : "RUB";
    // Copies one sample row for each city. Slicing and mapping gives no row, instead of one with
    // missing fields, should the sample have no cities.
    return sample.byCity.slice(0, 1).map((row) => ({ ...row, city, title: city, oborot, currencyCode }));
  });
  return { ...sample, byCity };
}

function june(more: Partial<Analytics> = {}, may: MonthFigures | null = monthOf("2026-05")): Analytics {
  const unread = { money: null, adRoi: null, audits: null, auditsRead: null };
  const earlier = new Map([["2026-05", may]]);
  // The overrides come last and so win over the defaults. Passing null for May stands for a month
  // that could not be read.
  return { month: "2026-06", today: "2026-06-15", summary: monthOf("2026-06"), earlier, ...unread, ...more };
}

/** The words of each element that the selector finds. */
function textsOf(content: Html | undefined, selector: string): string[] {
  const root = document.createElement("div");
  // A space goes in before each tag so that the words of neighbouring cells don't run together;
  // the repeated spaces are squeezed out below. A panel that rendered nothing gives an empty list.
  root.innerHTML = content?.markup.replaceAll("<", " <") ?? "";
  return [...root.querySelectorAll(selector)].map(({ textContent }) => textContent.replace(/\s+/g, " ").trim());
}

// The past month is printed before the present one. On the 15th 14 days count, on the 30th still
// 29 as that day is running, and on 1 July the full 30 against 31: 3000 is 3.2% below 3100, shown
// as −3%. On the 1st there is no table.
it.each([
  ["2026-06-01", undefined],
  ["2026-06-15", "Оборот 1 400 1 400 +0%"],
  ["2026-06-30", "Оборот 2 900 2 900 +0%"],
  ["2026-07-01", "Оборот 3 100 3 000 −3%"],
])("on %s the finished days of June stand against the same ones of May", (today, row) => {
  expect(textsOf(monthCompareHtml(june({ today })), "tbody tr")[0]).toBe(row);
});

// Fourteen days of 10 make 140 in both months. Zero counts as a rise, and a rise in costs carries
// the bad tone.
it("an unchanged cost is bad news, and an unread month is compared with nothing", () => {
  expect(textsOf(monthCompareHtml(june()), "tr:has(.is-bad)")).toContain("Расход 140 140 +0%");
  expect(textsOf(monthCompareHtml(june({}, null)), "tbody tr:first-child, footer")).toEqual([
    "Оборот — 1 400",
    "Прошлый месяц ещё грузится…",
  ]);
});

// The live decade holds 11–14 in each month, hence 400. May's last decade has eleven days, hence
// 1100.
it("the running decade is cut in both months, and the one ahead has only its past", () => {
  expect(textsOf(decadesHtml(june()), ".dirb-an-decade")).toEqual([
    "1–10 1 000 ₽ 1 000 ₽ +0%",
    "11–20 идёт 400 ₽ 400 ₽ +0%",
    "21–конец впереди 1 100 ₽ —",
  ]);
});

// The 29th point is 2900; the 30th takes in the last two days of May.
it("a longer month's line ends at its whole total", () => {
  expect(runningTotals(monthOf("2026-05").days, 30).slice(-2)).toEqual([2900, 3100]);
});

// Ten days are still to come after the 20th. With five days worked, the three weakest average 2
// and the three best 4; with twelve, four on each side average 2.5 and 10.5.
it.each([
  [4, undefined],
  [5, { low: 15 + 2 * 10, high: 15 + 4 * 10 }],
  [12, { low: 78 + 2.5 * 10, high: 78 + 10.5 * 10 }],
])("the corridor after %i days with takings", (count, corridor) => {
  // Counts down to 1, so five days bring 15 and twelve bring 78, and the weakest days come last.
  const takings = Array.from({ length: count }, (_, place) => count - place);
  expect(forecastCorridor(monthOf("2026-06", takings).days, 20, 30)).toEqual(corridor);
});

// Five finished days brought 50. With 1 taken today, 25 days at 10 are still expected, making 300;
// with 90 taken, it counts as it stands and 24 days follow: 50 + 90 + 240 = 380.
it("the running day counts as one of those to come until it has brought more", () => {
  const after = (today: number) => forecastCorridor(monthOf("2026-06", [10, 10, 10, 10, 10, today]).days, 5, 30);
  expect([after(1), after(90)]).toEqual([
    { low: 300, high: 300 },
    { low: 380, high: 380 },
  ]);
});

it("weekdays and records leave out the days without takings", () => {
  // The 1st of June 2026 is a Monday, so the takings fall on two Mondays, a Wednesday and a
  // Saturday. The Mondays average 200, and so do the three working days; 450 is 125% more.
  const model = june({ summary: monthOf("2026-06", [100, 0, 200, 0, 0, 450, 0, 300]) });
  expect(textsOf(weekdaysHtml(model), ".ranked-row:nth-child(-n+2), .ranked-row:not(.is-other), footer")).toEqual([
    "Пн 200 ₽ 2 дн.",
    "Вт —",
    "Сб 450 ₽ 1 дн.",
    "Будни в среднем 200 ₽ · выходные 450 ₽ (+125%)",
  ]);
  expect(textsOf(recordsHtml(model), ".dirb-an-records")).toEqual([
    "Топ-3 дня 🥇 6 июн, Сб 450 ₽ 🥈 8 июн, Пн 300 ₽ 🥉 3 июн, Ср 200 ₽",
    "Тихие дни 1 июн, Пн 100 ₽ 3 июн, Ср 200 ₽ 8 июн, Пн 300 ₽",
  ]);
});

it("an empty day costs the city's average day; today, the total and a city that never worked do not count", () => {
  // The second heading row changes the order of the columns, so amounts must be read by the latest
  // heading. A negative amount and a blank cell count as no takings, the row from May belongs to
  // another month, and the 3rd has no row whatever.
  const grid = [
    [" ДАТА", "А", "Б", "В", "Итого"],
    ["01.06.2026", 1000, 0, 50, 1050],
    ["02.06.2026", -5, "", 50, 45],
    ["03.05.2026", 9000, 9000, 0, 18000],
    ["Дата", "В", "А", "Итого"],
    ["04.06.2026", 50, 2000, 2050],
    ["Общая сумма", 150, 2995, 3145],
  ];
  // The first city worked two days with 1000 and 2000, so its average is 1500 and two empty days
  // cost 3000. The second never worked, so it has no average to lose.
  expect(idleCities(grid, "2026-06", 4)).toEqual([
    { name: "А", emptyDays: 2, lost: 3000 },
    { name: "В", emptyDays: 1, lost: 50 },
  ]);
  // Each date counts the days before it. On the 2nd that is the 1st alone, when every city that
  // works in this span took something, so the panel hides.
  const on = (today: string) => textsOf(idleCostHtml(june({ today, money: { grid } })), ".dirb-an-lead");
  expect(["2026-06-01", "2026-06-02", "2026-06-03"].map(on)).toEqual([[], [], ["−1 000 ₽ за 1 пустой день месяца"]]);
});

// The third city takes what is left, which keeps the rouble total at 1000. A share of 40.4 rounds
// to 40 and stays quiet, while 40.5 rounds to 41 and warns. The tenge turnover is far larger, so
// counting it would be noticed.
it.each([
  [404, ["Топ-город даёт 40% · топ-3 — 100%"]],
  [405, ["Топ-город даёт 41% · топ-3 — 100%", "Риск концентрации: потеря топ-города обвалит месяц"]],
])("with %i of 1000 roubles in one city, tenge is no part of the concentration", (top, foot) => {
  const summary = withCities({ Б: 300, Аксай: 90_000, А: top, В: 700 - top });
  expect(textsOf(concentrationHtml(june({ summary })), "footer > *")).toEqual(foot);
});

it("shares shift among the rouble cities, the largest move first", () => {
  // The roubles add up to 1000 in both months, so the shares read off directly: 47.5 to 50, 42.5
  // to 30, and 20 for the newcomer. The city that left gets no row.
  const summary = withCities({ А: 500, Б: 300, Новый: 200, Аксай: 9000 });
  const before = withCities({ А: 475, Б: 425, Ушедший: 100, Аксай: 100 });
  expect(textsOf(cityShiftHtml(june({ summary }, before)), ".ranked-row")).toEqual([
    "Новый 20% новый",
    "Б 30% −12.5 пп",
    "А 50% +2.5 пп",
  ]);
  expect(cityShiftHtml(june({ summary }, null))).toBeUndefined();
});

it("the trend tells a failed month from one on its way, and only the current month is running", () => {
  // May is null and so failed; the other months are merely not there yet, June included.
  const words = textsOf(monthsTrendHtml(june({ summary: null }, null)), ".chart-word");
  expect(words).toEqual(["…", "…", "…", "…", "—", "…"]);
  // A month is still running on its last day and stops on the first day of the next.
  const badgeOn = (today: string) => textsOf(monthsTrendHtml(june({ today })), ".chip");
  expect([badgeOn("2026-06-30"), badgeOn("2026-07-01")]).toEqual([["идёт"], []]);
});

it("an expense's share gets a tone only when it has really moved", () => {
  // With a turnover of 10 000, spending 100 is exactly one percent.
  const spending = (date: string, adExpense: number, expense: number, bonus: number) => {
    const spent = { adExpense, expense, bonus, referralBonus: 0, dirExpense: 0 };
    return { ...sample.totals, date, openCities: [], oborot: 10_000, ...spent };
  };
  // What May spent after its fourteenth is no part of the comparison.
  const may = [spending("2026-05-14", 100, 100, 100), spending("2026-05-15", 5000, 0, 0)];
  // The three items move by +0.04, −0.06 and +2.5 points: the first is too small for a tone, the
  // second is good and the third bad. Together they are 548, or 5.48%, against 300 in May.
  const summary = { ...sample, days: [spending("2026-06-14", 104, 94, 350)] };
  const panel = expenseStructureHtml(june({ summary }, { ...sample, days: may }));
  expect(textsOf(panel, ".is-good, .is-bad")).toEqual(["−0,1 пп", "+2,5 пп"]);
  expect(textsOf(panel, "footer")).toEqual(["Всего расходов: 5,5% оборота (было 3%)"]);
});

it("the payback is judged by its ratio, and shown only under its own month", () => {
  const rows = [2, 0, -0.5].map((ratio) => ({
    city: "a",
    title: "А",
    ad: 10,
    revPrev: 0,
    revCur: 0,
    dRev: ratio * 10,
    ratio,
  }));
  // The totals are set apart from the rows: 30 spent with a ratio of 0.5 is what the lead shows,
  // and the cities without advertising go to the foot.
  const totals = { totals: { ad: 30, ratio: 0.5 }, controls: { cities: 2, dRevPct: 1.5 } };
  const adRoi = { ...sample, month: "2026-06", adMonth: "2026-05", toDay: 0, rows, ...totals };
  const panel = adPaybackHtml(june({ adRoi }));
  expect(textsOf(panel, ".chip.tone-good, .chip.tone-bad")).toEqual(["×2", "не окупилась"]);
  expect(textsOf(panel, "header .note, .figure, footer > :first-child")).toEqual([
    "реклама мая → сбор июня",
    "30 ₽ → ×0,5",
    "Города без рекламы (2): прирост +1,5%",
  ]);
  // A day above zero means that the month is not over, so the verdict is worded as one that may
  // still change.
  const running = adPaybackHtml(june({ adRoi: { ...adRoi, toDay: 2 } }));
  expect(textsOf(running, ".chip").at(-1)).toBe("пока не окупилась");
  // Figures read for June must not appear under July, even while they are still held in the model.
  expect(adPaybackHtml(june({ adRoi, month: "2026-07" }))).toBeUndefined();
});

/**
 * One difference and two missing make the three discrepancies of the first case below.
 */
const counts = { total: 10, checked: 10, diff: 1, missing: 2 };

// Counts are shown for a finished check whose numbers agree: 11 checked out of 10 is refused, and
// the old mark shows none even when given. An open check names whoever checked last, not who
// finished. In the last case the loss is in hundredths, so 50 000 reads as 500.
it.each<[Partial<InventoryAuditRow>, string]>([
  [
    { status: "done", counts, audit_id: 7, finished_by: "Оля" },
    "А Завершена 10 / 10 Расхождения: 3 · Оля Открыть отчёт",
  ],
  [{ status: "done", counts: { ...counts, checked: 11 }, audit_id: 0 }, "А Завершена Нет данных чек-листа"],
  [{ status: "legacy_done", counts, finished_by: "Оля" }, "А Старая отметка Нет данных чек-листа Оля"],
  [{ status: "open", finished_by: "Оля", last_checked_by: "Ира" }, "А В процессе Нет данных чек-листа Ира"],
  [
    { done: true, finished_at: "2026-06-05 18:40", losses_minor: 50_000, items_no_price: 3 },
    "А ✅ 05.06 без данных −500 0 +3",
  ],
])("a stock-take %j", (row, text) => {
  const audits = { ok: true as const, month: "2026-06", cities: [{ city: "a", city_title: "А", ...row }] };
  // The read state names its month and says ready, so the panel shows the rows and not a message
  // about loading.
  const auditsRead = { month: "2026-06", status: "ready" as const, error: "", current: () => true };
  expect(textsOf(stockTakesHtml(june({ audits, auditsRead })), "li, tbody tr")).toEqual([text]);
});
