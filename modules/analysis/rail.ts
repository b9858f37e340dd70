/*
 * Builds the blocks of the analysis rail, each a small list of figures drawn from the same sheet.
 * Every render function that needs the sheet passes it through _anStats by itself, so the blocks
 * share no state and can be drawn in any order. Each of these first checks for missing data and
 * then returns an empty block, which also keeps the later reduce calls and divisions from meeting
 * an empty list. The table at the end ties keys and titles to the functions, and registration
 * hands it to the rail.
 */
import type { RailBlock } from "../../contracts/layout";
import { weekdayIndex } from "../../lib/domain/calendar";
import { SHIFT_DAYS } from "../../lib/domain/shift-board";
import { globals } from "../../lib/globals";
import { emptyBlock, listBlock, noteBlock, type Row, registerRail } from "../../lib/screen/rail-blocks";
import { grouped, mean, money, percent, ratio, sum } from "../../lib/screen/rail-figures";
import { fmtPct } from "../../lib/text";
import { _anStats, type AnalysisDay } from "./sheet";

function takingsOf(days: readonly AnalysisDay[]): number[] {
  return days.map((day) => day.takings);
}

function dayLabel(day: AnalysisDay | undefined): string {
  return globals.formatDayShort(day?.date);
}

/**
 * The earlier value is the base: from 200 to 250 is a difference of 50 measured against 200.
 */
function change(from: number, to: number): number {
  return percent(to - from, from);
}

/**
 * Gives "+5 %", "−5 %" and "0 %": zero takes no sign, and the hyphen of a negative number becomes
 * a true minus.
 */
function signedPercent(value: number): string {
  return `${value > 0 ? "+" : ""}${String(value).replace("-", "−")} %`;
}

function period(sheet: unknown) {
  const { days, activeDays, takings, exits, hours } = _anStats(sheet);
  if (!days) return emptyBlock("Итоги периода");
  return listBlock("Итоги периода", money(takings), [
    ["Выходов", grouped(exits)],
    ["Часов", grouped(Math.round(hours))],
    ["Активных дней", `${activeDays} / ${days}`],
  ]);
}

function takingsPerDay(sheet: unknown) {
  const { active, takings, exits, perDay } = _anStats(sheet);
  if (!active.length) return emptyBlock("Сбор в день");
  return listBlock("Сбор в день", money(perDay), [
    ["Средний день", money(perDay)],
    ["Сбор на выход", money(ratio(takings, exits))],
    ["Выходов в день", ratio(exits, active.length)],
  ]);
}

function takingsPerHour(sheet: unknown) {
  const { active, hours, perHour } = _anStats(sheet);
  // Empty only when hours and rate are both missing; either one alone still shows the block.
  if (!hours && !perHour) return emptyBlock("Сбор в час", "Нет данных о часах");
  return listBlock("Сбор в час", money(perHour), [
    ["Сбор / час", money(perHour)],
    ["Часов всего", Math.round(hours)],
    ["Часов в день", grouped(ratio(hours * 10, active.length) / 10)],
  ]);
}

function bestAndWeakest(sheet: unknown) {
  const { active } = _anStats(sheet);
  if (!active.length) return emptyBlock("Лучший / слабый день");
  // The comparisons are strict, so among equal days the first one stays. With a single active day,
  // best and weakest are the same day.
  const best = active.reduce((kept, day) => (day.takings > kept.takings ? day : kept));
  const weakest = active.reduce((kept, day) => (day.takings < kept.takings ? day : kept));
  return listBlock("Лучший / слабый день", money(best.takings), [
    [`Лучший · ${dayLabel(best)}`, money(best.takings)],
    [`Слабый · ${dayLabel(weakest)}`, money(weakest.takings)],
  ]);
}

function trend(sheet: unknown) {
  const takings = takingsOf(_anStats(sheet).active);
  // Four days are the least that leave two in each half.
  if (takings.length < 4) return emptyBlock("Тренд сбора", "Мало дней");
  // An odd day goes to the second half: of 5 days the first half has 2 and the second 3. The
  // comparison relies on the active days standing in order of date.
  const half = Math.floor(takings.length / 2);
  const [first, second] = [mean(takings.slice(0, half)), mean(takings.slice(half))];
  const growth = change(first, second);
  // The sign −1, 0 or 1 plus one picks the arrow, which is why the figure beside it is printed
  // without its sign.
  const arrow = ["↓", "", "↑"][Math.sign(growth) + 1];
  return listBlock("Тренд сбора", `${arrow} ${fmtPct(Math.abs(growth))}`, [
    ["Первая половина", money(first)],
    ["Вторая половина", money(second)],
    ["Изменение", signedPercent(growth)],
  ]);
}

function idleDays(sheet: unknown) {
  const today = globals.cityDateIso();
  // Dates in ISO form compare correctly as text. Today is left out, since an exit may still come.
  const idle = _anStats(sheet).dayRows.filter((day) => day.exits === 0 && day.date < today);
  if (!idle.length) return emptyBlock("Простой", "Простоя нет");
  // At most six days are listed, while the headline counts all of them.
  const rows = idle.slice(0, 6).map((day): Row => [dayLabel(day), "0 вых"]);
  return listBlock("Дни простоя · без выходов", idle.length, rows);
}

function note() {
  // The city is part of the key, so switching summaryCity switches to another note.
  return noteBlock(`tq:annote:${globals.state.summaryCity}`, "Памятка по анализу…");
}

function stability(sheet: unknown) {
  // takingsOf returns a new array, so sorting in place leaves the sheet alone.
  const takings = takingsOf(_anStats(sheet).active).sort((one, other) => one - other);
  if (!takings.length) return emptyBlock("Медиана и стабильность");
  // Takes the one middle value of an odd count and the two middle ones of an even count: for 5
  // days slice(2, 3), for 4 days slice(1, 3), whose mean is the median.
  const median = mean(takings.slice((takings.length - 1) >> 1, (takings.length >> 1) + 1));
  const average = mean(takings);
  // The standard deviation over all the days, divided by their count and not by one less: takings
  // of 100 and 300 have the mean 200 and a spread of 100.
  const spread = Math.round(Math.sqrt(sum(takings.map((value) => (value - average) ** 2)) / takings.length));
  return listBlock("Медиана и стабильность", money(median), [
    ["Медианный день", money(median)],
    ["Средний день", money(average)],
    ["Разброс ±", money(spread)],
    ["Колеблемость", fmtPct(percent(spread, average))],
  ]);
}

function weekend(sheet: unknown) {
  const { active } = _anStats(sheet);
  if (!active.length) return emptyBlock("Будни vs выходные");
  // Indexes 0 to 4 count as working days, 5 and above as days off.
  const working = takingsOf(active.filter((day) => weekdayIndex(day.date) < 5));
  const resting = takingsOf(active.filter((day) => weekdayIndex(day.date) >= 5));
  return listBlock("Будни vs выходные", money(Math.max(mean(working), mean(resting))), [
    [`Будни · ${working.length} дн`, money(mean(working))],
    [`Выходные · ${resting.length} дн`, money(mean(resting))],
    ["Выходные к будням", signedPercent(change(mean(working), mean(resting)))],
  ]);
}

function forecast(sheet: unknown) {
  const { dayRows, active } = _anStats(sheet);
  if (!dayRows.length) return emptyBlock("Прогноз месяца");
  const thisMonth = globals.cityDateIso().slice(0, 7);
  // The running month wins if it has an active day; otherwise the month of the last active day is
  // taken. It stays undefined when no day was active.
  const month = (active.find((day) => day.date.startsWith(thisMonth)) ?? active.at(-1))?.date.slice(0, 7);
  if (!month) return emptyBlock("Прогноз месяца", "Нет сбора в месяце");
  const earned = sum(takingsOf(active.filter((day) => day.date.startsWith(month))));
  const passed = dayRows.filter((day) => day.date.startsWith(month)).length;
  // Day 0 of a month is the last day of the one before. Date counts months from 0, so the number
  // from the text already points at the next month: "2026-02" gives day 0 of March, which is 28.
  const daysInMonth = new Date(Number(month.slice(0, 4)), Number(month.slice(5)), 0).getDate();
  // Rows, not active days, tell how much of the month has passed. With 100 000 earned over 10 rows
  // of a 30-day month, 20 days remain and add 200 000, which makes 300 000.
  const remaining = Math.max(0, daysInMonth - passed);
  // Days without takings count too: the rest of the month will have its share of them.
  const addition = ratio(earned * remaining, passed);
  return listBlock("Прогноз месяца", money(earned + addition), [
    ["Собрано", money(earned)],
    ["Осталось дней", remaining],
    ["Прогноз добор", money(addition)],
    ["Итого к концу", money(earned + addition)],
  ]);
}

function weekRhythm(sheet: unknown) {
  const { active } = _anStats(sheet);
  if (!active.length) return emptyBlock("Ритм недели");
  // The position of a name in SHIFT_DAYS has to match what weekdayIndex returns, or the takings
  // land under the wrong weekday.
  const week = SHIFT_DAYS.map((name, index) => {
    const takings = takingsOf(active.filter((day) => weekdayIndex(day.date) === index));
    return { name, days: takings.length, average: mean(takings) };
  });
  const best = week.reduce((kept, day) => (day.average > kept.average ? day : kept));
  const rows = week.map(({ name, days, average }): Row => (days ? [`${name} · ${days}`, money(average)] : [name, "—"]));
  return listBlock(`Ритм недели · лучший ${best.name}`, money(best.average), rows);
}

function cumulative(sheet: unknown) {
  const { active } = _anStats(sheet);
  if (!active.length) return emptyBlock("Накопительный сбор");
  const takings = takingsOf(active);
  const total = sum(takings);
  // The half is reached on the first day whose running sum is at least half the total: for 10, 20,
  // 30, 40 the sums are 10, 30, 60, so it is the third day. With three active days or fewer the
  // last share covers the whole total.
  return listBlock("Накопительный сбор", money(total), [
    ["Активных дней", active.length],
    ["Половина к", dayLabel(active.find((_day, index) => sum(takings.slice(0, index + 1)) >= total / 2))],
    ["Последний день", dayLabel(active.at(-1))],
    ["Доля 3 посл. дней", fmtPct(percent(sum(takings.slice(-3)), total))],
  ]);
}

/**
 * These titles are fixed, while the rendered heading may differ: the rhythm block adds the best
 * weekday to its own. The note is the one function that takes no sheet.
 */
export const ANALYSIS_BLOCKS: readonly RailBlock<unknown>[] = [
  { key: "period", title: "Итоги периода", render: period },
  { key: "perday", title: "Сбор в день", render: takingsPerDay },
  { key: "perhour", title: "Сбор в час", render: takingsPerHour },
  { key: "best", title: "Лучший / слабый день", render: bestAndWeakest },
  { key: "trend", title: "Тренд сбора", render: trend },
  { key: "idle", title: "Дни простоя", render: idleDays, off: true },
  { key: "note", title: "Заметка", render: note, off: true },
  { key: "median", title: "Медиана и стабильность", render: stability, off: true },
  { key: "weekday", title: "Будни vs выходные", render: weekend, off: true },
  { key: "forecast", title: "Прогноз месяца", render: forecast, off: true },
  { key: "rhythm", title: "Ритм недели", render: weekRhythm, off: true },
  { key: "cumulative", title: "Накопительный сбор", render: cumulative, off: true },
];

export function registerAnalysisRail(): void {
  // The sheet is handed over as a function, so it is read from the state when the rail asks and
  // not at registration.
  registerRail("analysis", "Блоки анализа", ANALYSIS_BLOCKS, () => globals.state.analysis);
}
