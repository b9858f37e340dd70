// «Месяц»: against the one before, and where it is going.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { tidyDecimal } from "../../../lib/domain/analysis";
import { datesOfMonth, monthLabelRu } from "../../../lib/domain/calendar";
import { changePct } from "../../../lib/domain/compared";
import { STATUS_LABELS } from "../../../lib/domain/levels";
import { sumOf } from "../../../lib/domain/money";
import { legendHtml } from "../../../lib/screen/charts/frame";
import { lineChartHtml } from "../../../lib/screen/charts/line";
import { categoriesHtml } from "../../../lib/screen/charts/shares";
import { changeHtml, tileHtml } from "../../../lib/screen/look/figures";
import { panelGridHtml, panelHtml } from "../../../lib/screen/look/panels";
import type { Tone } from "../../../lib/screen/look/tone";
import { exitsText, moneyText } from "../days/words";
import { LEVEL_COLUMNS, type MonthSheet } from "../month/sheet";
import type { MonthStats } from "../month/stats";
import { cumulative, lastDayOf, paceText } from "./pace";
import { monthTiles } from "./tiles";

/**
 * What the month's panels and tiles are drawn from. Only the trajectory reads `previous` and
 * `pace`; the levels and the tiles need just the sheet and its stats.
 */
interface MonthView {
  sheet: MonthSheet;
  stats: MonthStats;
  previous: MonthSheet | undefined;
  /** Null until it is read, and where there is nothing to compare with. */
  pace: number | null;
}

/**
 * Draws two running totals over one axis of day numbers: this month's, cut at the last day it has
 * reached, and the whole of the previous one as a dashed reference. Without a previous month that
 * has days, the second line, its legend entry and the comparison of the forecast all drop out
 * together.
 */
function trajectoryHtml({ sheet, stats, previous, pace }: MonthView): Html {
  const { forecast } = sheet;
  // The axis takes the longer month, so February drawn against January still gets 31 points and
  // the reference line keeps its last days.
  const days = Math.max(datesOfMonth(sheet.month).length, previous ? datesOfMonth(previous.month).length : 0);
  // A previous month without days counts as absent; its running total would otherwise be a flat
  // line of zeros.
  const before = previous && previous.days.length > 0 ? cumulative(previous) : undefined;
  const isRunning = sheet.todayDate.startsWith(sheet.month);
  // The last running total is the previous month's full takings, so a forecast for the whole month
  // is compared with a whole month, not with the same days.
  const total = forecast !== null && before ? changePct(forecast, before.at(-1)) : null;
  return panelHtml({
    title: "Траектория месяца",
    icon: "route",
    isWide: true,
    note: legendHtml([
      { label: monthLabelRu(sheet.month), tone: "good", shape: "line" },
      ...(before && previous ? [{ label: monthLabelRu(previous.month), tone: "muted", shape: "dashed" } as const] : []),
    ]),
    body: html`<p class="figure-line"><strong class="figure">${moneyText(stats.takings)}</strong>${changeHtml(pace)}${
      pace !== null && html`<span class="note">${paceText(sheet)}</span>`
    }</p>${lineChartHtml({
      label: "Траектория месяца",
      points: Array.from({ length: days }, (_, index) => ({ label: String(index + 1) })),
      series: [
        { label: monthLabelRu(sheet.month), tone: "good", values: cumulative(sheet, lastDayOf(sheet)), hasArea: true },
        ...(before && previous
          ? [{ label: monthLabelRu(previous.month), tone: "muted", values: before, isReference: true } as const]
          : []),
      ],
      current: isRunning ? lastDayOf(sheet) - 1 : undefined,
      format: moneyText,
    })}`,
    foot:
      forecast !== null &&
      html`<span>Прогноз на конец месяца: <b>~${moneyText(forecast)}</b></span>${
        total !== null && html`<span>${changeHtml(total, { suffix: "к итогу прошлого месяца" })}</span>`
      }`,
  });
}

/** As on every badge of a level. */
const LEVEL_TONES: Readonly<Record<string, Tone>> = {
  ПРО: "violet",
  СШ: "teal",
  Ш: "good",
  Н: "warn",
  СП: "copper",
  П: "info",
};

/**
 * Adds up each level's column over the days, then puts whatever the columns do not account for
 * into one more part. With 40 exits in the stats and 37 in the columns, «Другое» gets 3; a
 * remainder of zero or less is filtered out with the empty levels.
 */
function levelsHtml({ days }: MonthSheet, { exits }: MonthStats): Html {
  const parts = LEVEL_COLUMNS.map(([level]) => ({
    label: STATUS_LABELS[level] ?? level,
    value: sumOf(days, ({ levels }) => levels[level]),
    tone: LEVEL_TONES[level] ?? ("muted" as const),
  }));
  // The sheet has no column for every level.
  parts.push({ label: "Другое", value: tidyDecimal(exits - sumOf(parts, ({ value }) => value)), tone: "muted" });
  return panelHtml({
    title: "Выходы по уровням",
    icon: "layers",
    note: exitsText(exits),
    body: categoriesHtml({ parts: parts.filter(({ value }) => value > 0), empty: "Нет выходов за месяц" }),
  });
}

export function monthHtml(view: MonthView): Html {
  const { sheet, stats } = view;
  const tiles = monthTiles(sheet, stats).map((tile) => html`<div class="panel">${tileHtml(tile)}</div>`);
  // The charts and the tiles sit in separate grids, since the tiles are given a size of their own,
  // 280.
  return html`${panelGridHtml([trajectoryHtml(view), levelsHtml(sheet, stats)])}${panelGridHtml(tiles, 280)}`;
}
