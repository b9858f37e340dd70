// The blocks beside the journal. They speak of the whole month, whatever the filter leaves in the table.
import type { RailBlock } from "../../../contracts/layout";
import { datesOfMonth, WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { formatDayShort } from "../../../lib/domain/dates";
import { sumOf } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { emptyBlock, listBlock, noteBlock, type Row, registerRail } from "../../../lib/screen/rail-blocks";
import { grouped, mean, money, percent, ratio } from "../../../lib/screen/rail-figures";
import { fmtPct } from "../../../lib/text";
import type { Day, MonthSheet } from "../month/sheet";
import { type MonthStats, statsOf } from "../month/stats";
import { moneyText } from "./words";

/**
 * What the blocks draw from, built by `railMonthOf`. `finished` is a part of `active`, so a past
 * day without takings is in neither list; blocks that need such days read the sheet.
 */
interface RailMonth {
  sheet: MonthSheet;
  stats: MonthStats;
  /** Days with takings, in order. */
  active: Day[];
  /** Those that are over: the running day would be the weakest until its evening. */
  finished: Day[];
}

/**
 * Undefined stands for a month that isn't there yet. Each renderer has to cope with it, directly
 * or through `ofActive` and `ofFinished`.
 */
type Data = RailMonth | undefined;

const takingsOf = (days: readonly Day[]) => days.map(({ takings }) => takings);
/**
 * A negative number brings its own minus, and zero stays without a sign.
 */
const signed = (change: number) => `${change > 0 ? "+" : ""}${change} %`;

/** The first of equals. */
function extreme(days: readonly Day[], isBetter: (takings: number, than: number) => boolean): Day | undefined {
  // A day replaces the kept one only when it is strictly better, which is why callers pass `>` or
  // `<`: with `>=` the last of equals would win. An empty list gives undefined.
  return days.reduce<Day | undefined>(
    (kept, day) => (!kept || isBetter(day.takings, kept.takings) ? day : kept),
    undefined,
  );
}

/** For blocks that have nothing to say before the first takings. */
function ofActive(title: string, render: (month: RailMonth) => ReturnType<typeof listBlock>) {
  return (month: Data) => (month?.active.length ? render(month) : emptyBlock(title));
}

/**
 * The same guard for blocks that judge complete days. On the first day of takings there may be
 * active days but no finished one, and then the block is empty.
 */
function ofFinished(title: string, render: (month: RailMonth) => ReturnType<typeof listBlock>) {
  return (month: Data) => (month?.finished.length ? render(month) : emptyBlock(title));
}

function period(month: Data) {
  // Looks at the sheet's days, not at those with takings, so a month that has earned nothing yet
  // still shows its zeros.
  if (!month?.sheet.days.length) return emptyBlock("Итоги периода");
  const { stats, active, sheet } = month;
  return listBlock("Итоги периода", money(stats.takings), [
    ["Выходов", grouped(stats.exits)],
    ["Часов", grouped(Math.round(stats.hours))],
    ["Активных дней", `${active.length} / ${sheet.days.length}`],
  ]);
}

const perDay = ofActive("Сбор в день", ({ stats, active }) => {
  return listBlock("Сбор в день", moneyText(stats.mean), [
    ["Средний день", moneyText(stats.mean)],
    ["Сбор на выход", money(ratio(stats.takings, stats.exits))],
    ["Выходов в день", ratio(stats.exits, active.length)],
  ]);
});

function perHour(month: Data) {
  const { stats, active } = month ?? {};
  // No hours means no rate to speak of. The check of `active` is there for the type, since both
  // are undefined together when there is no month.
  if (!stats?.hours || !active) return emptyBlock("Сбор в час", "Нет данных о часах");
  const rate = money(Math.round(stats.coverage.rate ?? 0));
  // Multiplying by 10 before rounding and dividing after keeps one decimal: 100 hours over 3 days
  // are 33.3 a day.
  return listBlock("Сбор в час", rate, [
    ["Сбор / час", rate],
    ["Часов всего", grouped(Math.round(stats.hours))],
    ["Часов в день", grouped(active.length ? Math.round((stats.hours * 10) / active.length) / 10 : 0)],
  ]);
}

function best(month: Data) {
  const finished = month?.finished ?? [];
  if (!finished.length) return emptyBlock("Лучший / слабый день");
  // With a single finished day, that day is both the best and the weakest.
  const most = extreme(finished, (one, other) => one > other);
  const least = extreme(finished, (one, other) => one < other);
  const row = (label: string, day: Day | undefined): Row => [
    `${label} · ${formatDayShort(day?.date)}`,
    money(day?.takings ?? 0),
  ];
  return listBlock("Лучший / слабый день", money(most?.takings ?? 0), [row("Лучший", most), row("Слабый", least)]);
}

function trend(month: Data) {
  const finished = takingsOf(month?.finished ?? []);
  // From four days on, each half has at least two, so one day alone never makes a trend.
  if (finished.length < 4) return emptyBlock("Тренд сбора", "Мало дней");
  // With an odd number the middle day goes to the second half: 5 days split into 2 and 3.
  const half = Math.floor(finished.length / 2);
  const [first, second] = [mean(finished.slice(0, half)), mean(finished.slice(half))];
  // Halves averaging 200 and 250 give 25. The guard avoids dividing by a zero mean.
  const change = first ? Math.round((second / first - 1) * 100) : 0;
  const arrow = change > 0 ? "↑ " : change < 0 ? "↓ " : "";
  // The headline shows the direction by an arrow and the size without a sign; the last row shows
  // the same change with its sign.
  return listBlock("Тренд сбора", `${arrow}${fmtPct(Math.abs(change))}`, [
    ["Первая половина", money(first)],
    ["Вторая половина", money(second)],
    ["Изменение", signed(change)],
  ]);
}

function idle(month: Data) {
  const today = month?.sheet.todayDate ?? "";
  // Idle is judged by exits, not by takings: a day that had exits but earned nothing is not
  // listed. Today and the days to come are left out, since they may still get exits.
  const days = month?.sheet.days.filter(({ exits, date }) => exits === 0 && date < today) ?? [];
  if (!days.length) return emptyBlock("Простой", "Простоя нет");
  // At most six days are listed, while the headline counts them all.
  const rows = days.slice(0, 6).map(({ date }): Row => [formatDayShort(date), "0 вых"]);
  return listBlock("Дни простоя · без выходов", days.length, rows);
}

const median = ofFinished("Медиана и стабильность", ({ finished }) => {
  // `takingsOf` makes a new array, so sorting in place doesn't disturb the order of the month's
  // days.
  const sorted = takingsOf(finished).sort((one, other) => one - other);
  // Takes the one middle value or the two around the middle. For 5 values the slice is (2, 3), one
  // value; for 4 it is (1, 3), two values, whose mean is the median.
  const middle = sorted.slice(Math.ceil(sorted.length / 2) - 1, Math.floor(sorted.length / 2) + 1);
  const average = mean(sorted);
  // The standard deviation over the finished days themselves, divided by their number and not by
  // one less. `ofFinished` guarantees that the number isn't 0.
  const spread = Math.round(Math.sqrt(sumOf(sorted, (takings) => (takings - average) ** 2) / sorted.length));
  return listBlock("Медиана и стабильность", money(mean(middle)), [
    ["Медианный день", money(mean(middle))],
    ["Средний день", money(average)],
    ["Разброс ±", money(spread)],
    ["Колеблемость", fmtPct(percent(spread, average))],
  ]);
});

const weekdays = ofFinished("Будни vs выходные", ({ finished }) => {
  const free = finished.filter(({ date }) => weekdayIndex(date) >= 5);
  // The comparison is by object identity, which holds because both lists come from the same array.
  const working = finished.filter((day) => !free.includes(day));
  const [atWork, atRest] = [mean(takingsOf(working)), mean(takingsOf(free))];
  // The headline is the higher of the two means, whichever group it belongs to. A comparison needs
  // both groups, otherwise the last row is a dash.
  return listBlock("Будни vs выходные", money(Math.max(atWork, atRest)), [
    [`Будни · ${working.length} дн`, money(atWork)],
    [`Выходные · ${free.length} дн`, money(atRest)],
    ["Выходные к будням", atWork && atRest ? signed(Math.round((atRest / atWork - 1) * 100)) : "—"],
  ]);
});

function forecast(month: Data) {
  if (!month?.sheet.days.length) return emptyBlock("Прогноз месяца");
  const { sheet, stats, active } = month;
  if (!active.length) return emptyBlock("Прогноз месяца", "Нет сбора в месяце");
  // Counts calendar days strictly after today, so today is not among them; for a past month it is
  // 0.
  const left = datesOfMonth(sheet.month).filter((date) => date > sheet.todayDate).length;
  // A missing forecast matters only while days remain. Once the month is over, the takings
  // themselves stand in as the total and the amount still to come is 0.
  if (left && sheet.forecast === null) return emptyBlock("Прогноз месяца", "Мало дней");
  const total = sheet.forecast ?? stats.takings;
  return listBlock("Прогноз месяца", money(total), [
    ["Собрано", money(stats.takings)],
    ["Осталось дней", left],
    ["Прогноз добор", money(total - stats.takings)],
    ["Итого к концу", money(total)],
  ]);
}

const rhythm = ofFinished("Ритм недели", ({ finished }) => {
  // Relies on the names standing in the order of `weekdayIndex`, so that a name's place is also
  // its weekday number.
  const days = WEEKDAYS_SHORT.map((name, index) => {
    const own = takingsOf(finished.filter(({ date }) => weekdayIndex(date) === index));
    return { name, count: own.length, average: mean(own) };
  });
  // Strictly greater, so of equal weekdays the earlier in the week is named the best.
  const top = days.reduce((kept, day) => (day.average > kept.average ? day : kept));
  const rows = days.map(
    ({ name, count, average }): Row => [count ? `${name} · ${count}` : name, count ? money(average) : "—"],
  );
  return listBlock(`Ритм недели · лучший ${top.name}`, money(top.average), rows);
});

const cumulative = ofActive("Накопительный сбор", ({ active, stats }) => {
  let sum = 0;
  // `find` stops at the first day on which the running sum reaches half, so `sum` is not the
  // month's total afterwards. The days must be in date order. For 10, 10, 10 and 70 the doubled
  // sum is 60 after the third day and 200 after the fourth, which is the answer.
  const half = active.find(({ takings }) => {
    sum += takings;
    return sum * 2 >= stats.takings;
  });
  // With fewer than three active days the slice takes what there is, and the share is then the
  // whole.
  return listBlock("Накопительный сбор", money(stats.takings), [
    ["Активных дней", active.length],
    ["Половина к", formatDayShort(half?.date)],
    ["Последний день", formatDayShort(active.at(-1)?.date)],
    [
      "Доля 3 посл. дней",
      fmtPct(
        percent(
          sumOf(active.slice(-3), ({ takings }) => takings),
          stats.takings,
        ),
      ),
    ],
  ]);
});

/**
 * The storage key is put together at each render, so the note follows the city chosen at that
 * moment.
 */
const note = () => noteBlock(`tq:annote:${globals.state.summaryCity ?? ""}`, "Памятка по анализу…");

/**
 * The order here is the order shown by default, and blocks marked `off` stay hidden until they are
 * switched on. The key names a block in the page's markup, while titles are for reading.
 */
export const ANALYSIS_BLOCKS: readonly RailBlock<Data>[] = [
  { key: "period", title: "Итоги периода", render: period },
  { key: "perday", title: "Сбор в день", render: perDay },
  { key: "perhour", title: "Сбор в час", render: perHour },
  { key: "best", title: "Лучший / слабый день", render: best },
  { key: "trend", title: "Тренд сбора", render: trend },
  { key: "idle", title: "Дни простоя", render: idle, off: true },
  { key: "note", title: "Заметка", render: note, off: true },
  { key: "median", title: "Медиана и стабильность", render: median, off: true },
  { key: "weekday", title: "Будни vs выходные", render: weekdays, off: true },
  { key: "forecast", title: "Прогноз месяца", render: forecast, off: true },
  { key: "rhythm", title: "Ритм недели", render: rhythm, off: true },
  { key: "cumulative", title: "Накопительный сбор", render: cumulative, off: true },
];

export function railMonthOf(sheet: MonthSheet): RailMonth {
  const active = sheet.days.filter(({ takings }) => takings > 0);
  // Strictly before today. In a past month this keeps every active day; in the running one it
  // drops today.
  const finished = active.filter(({ date }) => date < sheet.todayDate);
  return { sheet, stats: statsOf(sheet.days, sheet.todayDate), active, finished };
}

export function registerAnalysisRail(sheet: () => MonthSheet | undefined): void {
  // The sheet is passed as a function and asked for inside the callback, so the blocks get the
  // sheet current at that time and not the one present at registration.
  registerRail("analysis", "Блоки анализа", ANALYSIS_BLOCKS, () => {
    const shown = sheet();
    return shown && railMonthOf(shown);
  });
}
