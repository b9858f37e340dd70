// Half a year of turnover, net and expenses. Both panels grow as the earlier months arrive.
import type { DirectorDay } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { html } from "../../../../lib/dom/html";
import { monthLabelRu } from "../../../../lib/domain/calendar";
import { comparedMonths } from "../../../../lib/domain/compared";
import { sumOf } from "../../../../lib/domain/money";
import { asNumber } from "../../../../lib/parse";
import { barChartHtml } from "../../../../lib/screen/charts/bars";
import { legendHtml, placeholderHtml } from "../../../../lib/screen/charts/frame";
import type { PlotSeries } from "../../../../lib/screen/charts/plot";
import { rankedBarsHtml } from "../../../../lib/screen/charts/ranked";
import { finSparkline } from "../../../../lib/screen/charts/sparkline";
import { chipHtml } from "../../../../lib/screen/look/controls";
import { roubles } from "../../format";
import { type Analytics, isRunning, previousOf, recentMonths } from "../model";
import { analyticsPanelHtml, NO_TAKINGS, signOf, tenths, verdictHtml } from "./frame";

/**
 * The field names are used twice, to add up the days and to read the month's total from its key
 * figures, so an item added here needs its field in both. The literal types are kept for the field
 * type below.
 */
const EXPENSE_ITEMS = [
  ["Реклама АД", "adExpense"],
  ["Расход", "expense"],
  ["Бонусы", "bonus"],
  ["Агрессивный набор", "referralBonus"],
  ["Дир-расход", "dirExpense"],
] as const;

/** Percentage points that count as no change. */
const UNCHANGED = 0.05;

/**
 * Taken from the list above, so that a new item extends it and a misspelt field fails to compile.
 */
type ExpenseField = (typeof EXPENSE_ITEMS)[number][1];

export function monthsTrendHtml(model: Analytics): Html {
  const title = "Динамика месяцев";
  // The selected month comes last. The panel is drawn even before that month has been read, with
  // words in place of the bars that are missing.
  const months = recentMonths(model);
  const points = months.map(({ month }) => ({
    label: monthLabelRu(month).slice(0, 3).toLowerCase(),
    title: monthLabelRu(month),
  }));
  // A month without figures gives undefined and not zero, so that the chart leaves a gap for it.
  const series: PlotSeries[] = [
    { label: "оборот", tone: "info", values: months.map(({ figures }) => figures?.kpis.oborot) },
    { label: "чистая", tone: "good", values: months.map(({ figures }) => figures?.kpis.chistaya) },
  ];
  const current = months.length - 1;
  // Null marks a month that could not be read and gets a dash. Undefined marks one still on its
  // way and gets an ellipsis.
  const missing = (place: number) => (months[place]?.figures === null ? "—" : "…");
  return analyticsPanelHtml({
    title,
    icon: "chart-column",
    help: "Оборот (синий) и чистая (зелёный) по месяцам. Текущий месяц ещё идёт — его столбик вырастет.",
    note: "6 месяцев",
    body: barChartHtml({ label: title, points, series, current, missing, showsValues: true, format: roubles }),
    foot: [
      legendHtml(series),
      model.summary &&
        isRunning(model) &&
        html`<span class="note"><span>${points[current]?.title}</span> ${chipHtml("идёт", "info")}</span>`,
    ],
  });
}

/** Percent of the turnover: of one item, or of all five. Nothing without a turnover. */
function expenseShare(days: readonly DirectorDay[] = [], field?: ExpenseField): number | undefined {
  const turnover = sumOf(days, ({ oborot }) => oborot);
  // Written as a negation so that a turnover that is not a number is turned away along with zero
  // and negative ones; no share is ever divided by them.
  if (!(turnover > 0)) return undefined;
  // Without a field all the items stay, which gives the total share. With 104 spent on one item
  // out of a turnover of 10 000, that item's share is 1.04.
  const items = EXPENSE_ITEMS.filter(([, item]) => !field || item === field);
  return (sumOf(days, (day) => sumOf(items, ([, item]) => asNumber(day[item]))) / turnover) * 100;
}

/** Half a month is set against the same half of the one before. */
function daysBefore(model: Analytics): DirectorDay[] | undefined {
  const { from = "", to = "" } = comparedMonths(model.month, model.today)?.previous ?? {};
  // Both ends belong to the period. On 15 June this keeps 1–14 May, so what May spent from the
  // 15th on doesn't enter. It stays undefined until the month before is read.
  return previousOf(model)?.days.filter(({ date }) => from <= date && date <= to);
}

function pointsChangeHtml(change: number): Html {
  // Spending less of the turnover is good, so the test is for a fall. A move from 1.00 to 1.04 is
  // within the threshold and has no tone; from 1.00 to 0.94 it is good.
  const isGood = Math.abs(change) > UNCHANGED ? change < 0 : undefined;
  return verdictHtml(`${signOf(change)}${tenths(Math.abs(change))} пп`, isGood);
}

export function expenseStructureHtml(model: Analytics): Html {
  const { summary } = model;
  // Months that are unread or had no turnover are dropped, not drawn as zero, so the small line
  // joins the months that have a share. It needs at least two of them.
  const shares = recentMonths(model).flatMap(({ figures }) => expenseShare(figures?.days) ?? []);
  const head = {
    title: "Расходы к обороту",
    icon: "percent",
    help: "Каждая статья расходов — как доля оборота месяца: яркая полоса — этот месяц, бледная — те же дни прошлого. Дельта в процентных пунктах: красная — статья стала съедать больше оборота. Линия справа — общий % расходов по последним месяцам.",
    note: shares.length > 1 && html`<span class="dirb-an-spark tone-warn">${finSparkline(shares)}</span>`,
  };
  const total = expenseShare(summary?.days);
  // Two cases share this exit: without a summary the month is still loading, and with one but no
  // turnover there is nothing to take a share of.
  if (!summary || total === undefined) {
    const body = placeholderHtml({ loading: !summary && "Загружаю месяц…", empty: NO_TAKINGS }, false);
    return analyticsPanelHtml({ ...head, body });
  }
  const previousDays = daysBefore(model);
  const rows = EXPENSE_ITEMS.map(([label, field]) => {
    // The present share falls back to zero, but the earlier one must stay undefined when unknown:
    // the row then shows no change instead of one measured from zero.
    const [value = 0, previous] = [expenseShare(summary.days, field), expenseShare(previousDays, field)];
    const text = html`${tenths(value)}%<small class="note">${roubles(summary.kpis[field])}</small>`;
    return { label, value, previous, text, after: previous !== undefined && pointsChangeHtml(value - previous) };
  });
  // All bars share one scale, set by the largest share of either month, so the items can be
  // compared by length. It never goes below one percent.
  const of = Math.max(1, ...rows.flatMap(({ value, previous = 0 }) => [value, previous]));
  const before = expenseShare(previousDays);
  return analyticsPanelHtml({
    ...head,
    body: rankedBarsHtml({ rows, of, tone: "bad", isInline: true }),
    foot: html`<span>Всего расходов: <b>${tenths(total)}% оборота</b>${
      before !== undefined && html` <span>(было ${tenths(before)}%)</span>`
    }</span>`,
  });
}
