/** The rail's pictures and lists of the month. */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { formatDayShort } from "../../../lib/domain/dates";
import { formatNumber } from "../../../lib/domain/money";
import { legendHtml } from "../../../lib/screen/charts/frame";
import { lineChartHtml } from "../../../lib/screen/charts/line";
import { rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { ringHtml } from "../../../lib/screen/charts/shares";
import { factsHtml } from "../../../lib/screen/look/figures";
import { blockHead, emptyBlock, listBlock, noteBlock, type Row } from "../../../lib/screen/rail-blocks";
import { money } from "../../../lib/screen/rail-figures";
import type { Day } from "../month/model";
import { wholePercent } from "../percent";
import type { MonthTarget } from "../targets";
import { type MonthView, perExit } from "./tiles";

/**
 * A month without a target arrives with `target` undefined, and the goal block then shows it the
 * same way as a goal of zero.
 */
export interface RailView extends MonthView {
  target: MonthTarget | undefined;
}

/**
 * One entry of the rail's catalogue. `render` gets the whole view and takes from it what it needs,
 * so a block holds no state between paints.
 */
export interface WideBlock {
  key: string;
  label: string;
  description: string;
  render(view: RailView): Html;
}

/**
 * The ring's upper limit: a result of 5000 percent, from a tiny goal, is drawn as 999.
 */
const HIGHEST_GOAL_PERCENT = 999;

/**
 * Draws takings and net as two lines over the same days. A day after `todayDate` gives null in
 * both, while a past day without shifts keeps its real zero.
 */
function chartBlockHtml({ month: { days, todayDate } }: RailView): Html {
  const title = "Динамика месяца · Сбор/Чистая";
  // The test looks at takings alone, so a month with expenses but no takings counts as empty too.
  // It also holds for a month with no days at all.
  if (days.every(({ sum }) => sum === 0)) return emptyBlock(title, "Нет данных за месяц");
  // Days to come are no fall to zero.
  const valuesOf = (figure: "sum" | "net") => days.map((day: Day) => (day.date > todayDate ? null : day[figure]));
  // One list feeds both the chart and the legend, which keeps their labels and tones equal. `as
  // const` keeps each tone a literal type instead of a plain string.
  const series = [
    { label: "Сбор", tone: "info", values: valuesOf("sum"), isSmooth: true },
    { label: "Чистая", tone: "good", values: valuesOf("net"), isSmooth: true },
  ] as const;
  // The day is cut from the ISO date and loses its leading zero on the way through Number:
  // "2026-07-05" gives "05", then 5, then the label "5".
  const points = days.map(({ date }) => ({ label: String(Number(date.slice(8))), title: formatDayShort(date) }));
  return html`${blockHead(title)}${lineChartHtml({ label: "График сбора и чистой по дням", points, series, format: money })}${legendHtml(series)}`;
}

function goalBlockHtml({ total, target }: RailView): Html {
  // A missing target and a stored zero both become 0 here, so the lines below have one case to
  // check for "not set".
  const [goal, forecast] = [target?.target ?? 0, target?.projected ?? 0];
  // Null stands for no goal and is not the same as 0 percent. The check on `goal` also keeps a
  // zero from becoming the divisor.
  const percent = goal > 0 ? Math.min(HIGHEST_GOAL_PERCENT, wholePercent(total.sum, goal)) : null;
  return html`${blockHead("Прогресс цели")}${ringHtml({ percent })}${factsHtml([
    ["факт", money(total.sum)],
    ["цель", goal > 0 ? money(goal) : "не задана"],
    ["прогноз", forecast > 0 ? money(forecast) : "—"],
  ])}`;
}

function topDaysBlockHtml({ month }: RailView): Html {
  const title = "Топ-3 дня по сбору";
  // `filter` returns a new array, so the in-place `sort` leaves the month's own day order alone.
  // Equal takings keep the order of their dates, as the sort is stable.
  const rows = month.days
    .filter(({ sum }) => sum > 0)
    .sort((one, other) => other.sum - one.sum)
    .slice(0, 3)
    .map(({ date, sum, exits }) => ({
      label: html`${formatDayShort(date)}<small class="note">${exits} вых.</small>`,
      value: sum,
    }));
  if (rows.length === 0) return emptyBlock(title);
  return html`${blockHead(title)}${rankedBarsHtml({ rows, format: money, hasPlaces: true, size: "thin" })}`;
}

function breakdownBlockHtml({ total: { expense, adExpense } }: RailView): Html {
  // The whole is the sum of both figures, so `expense` is taken here as not containing the
  // advertising.
  const advertising = wholePercent(adExpense, expense + adExpense);
  // The second share is what the first leaves of 100, not a rounding of its own: 33 for
  // advertising gives 67 for the rest, and the two labels add up.
  const parts = [
    { tone: "tone-warn", text: `Расход Ад ${money(adExpense)}`, percent: advertising },
    { tone: "tone-bad", text: `Прочий ${money(expense)}`, percent: 100 - advertising },
  ];
  // A share of zero gets no segment in the bar, yet its amount stays in the legend. The bar is
  // hidden from screen readers because the legend says the same in words.
  return html`${blockHead("Разбивка расходов", money(expense + adExpense))}
    <div class="categories-bar" aria-hidden="true">${parts.map(
      ({ tone, percent }) => percent > 0 && html`<span class="${tone}" style="flex-grow:${percent}"></span>`,
    )}</div>
    <span class="legend">${parts.map(
      ({ tone, text, percent }) =>
        html`<span><span class="swatch ${tone}"></span>${text} · ${formatNumber(percent)}%</span>`,
    )}</span>`;
}

function monthSumBlockHtml({ total, hasRegionalDirector }: RailView): Html {
  // An empty list adds no row when it is spread below, so a city without a regional director has
  // no line for one, not a line with zero.
  const director: Row[] = hasRegionalDirector ? [["Рег дир", money(total.regionalDirectorShare)]] : [];
  const penalty: Row[] = total.penalty !== 0 ? [["Штраф", money(total.penalty)]] : [];
  return listBlock("Итоги месяца", undefined, [
    ["Оборот", money(total.sum)],
    ["Чистая касса", money(total.net)],
    ["Расход", money(total.expense)],
    ["Расход Ад", money(total.adExpense)],
    ["ЗП (фото+стаж)", money(total.photoSalary + total.traineeSalary)],
    ["Бонусы", money(total.bonus)],
    ["Админ Состав", money(total.adminShare)],
    ["Регионал", money(total.regional)],
    ...director,
    ...penalty,
    ["Отправка", money(total.transfer)],
    ["Выходов", total.exits],
    ["За выход", money(perExit(total))],
  ]);
}

/**
 * City and month are both part of the key, so each pair has a note of its own.
 */
function noteBlockHtml({ month: { city, month } }: RailView): Html {
  return noteBlock(`tk:note:${city}:${month}`, "Памятка по этому городу/месяцу…", `Заметка · ${city} · ${month}`);
}

/**
 * A new block needs a unique `key`, the two texts and a `render` that takes the shared view.
 */
export const SUMMARY_WIDE_BLOCKS: readonly WideBlock[] = [
  { key: "chart", label: "Динамика месяца", description: "График Сбор/Чистая по дням", render: chartBlockHtml },
  {
    key: "goal",
    label: "Прогресс цели",
    description: "Кольцо «% выполнения плана месяца» + прогноз",
    render: goalBlockHtml,
  },
  { key: "topdays", label: "Топ-3 дня", description: "Лучшие дни месяца по сбору", render: topDaysBlockHtml },
  {
    key: "breakdown",
    label: "Разбивка расходов",
    description: "Расход и Расход Ад — доли",
    render: breakdownBlockHtml,
  },
  {
    key: "monthsum",
    label: "Итоги месяца (сводка)",
    description: "Все ключевые суммы месяца одним списком",
    render: monthSumBlockHtml,
  },
  { key: "note", label: "Заметка", description: "Свободная текст-памятка на город+месяц", render: noteBlockHtml },
];
