// Takings by the hour at which people start: for the whole city, or for the shifts of one point.
import type { AnalysisShift } from "../../contracts/analysis";
import type { Html } from "../../contracts/html";
import type { HtmlValue } from "../../lib/dom/html";
import { tidyDecimal } from "../../lib/domain/analysis";
import { WEEKDAYS_SHORT, weekdayIndex } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { groupedBy } from "../../lib/grouped";
import { barChartHtml } from "../../lib/screen/charts/bars";
import { heatHtml } from "../../lib/screen/charts/heat";
import { panelHtml } from "../../lib/screen/look/panels";
import { exitsText, moneyText } from "./days/words";

type Started = Pick<AnalysisShift, "date" | "startTime" | "revenue" | "exits">;

interface HourSum {
  takings: number;
  exits: number;
}

const HOURS_OF_DAY = Array.from({ length: 24 }, (_, hour) => hour);
/** Nobody starts at night. */
const CHART_HOURS = HOURS_OF_DAY.slice(8);
/** An earlier or later start counts in the first or the last column. */
const HEAT_HOURS = HOURS_OF_DAY.slice(11, 21);
const FEWEST_FOR_HEAT = 10;

/** Nothing where the time is missing or unreadable. */
export function startHour({ startTime }: Pick<Started, "startTime">): number | undefined {
  const [, hour] = /^(\d{1,2}):\d{2}/.exec(startTime ?? "") ?? [];
  return hour !== undefined && Number(hour) < 24 ? Number(hour) : undefined;
}

function sumUp(shifts: readonly Started[]): HourSum {
  return {
    takings: sumOf(shifts, ({ revenue }) => revenue),
    exits: tidyDecimal(sumOf(shifts, ({ exits }) => exits)),
  };
}

/** One for each of the 24 hours. */
export function sumsByHour(shifts: readonly Started[]): HourSum[] {
  const byHour = groupedBy(shifts, (shift) => String(startHour(shift)));
  return HOURS_OF_DAY.map((hour) => sumUp(byHour.get(String(hour)) ?? []));
}

/** The hour whose starts bring most, the earliest of equals. Nothing without takings. */
export function peakHour(sums: readonly HourSum[]): number | undefined {
  const most = Math.max(0, ...sums.map(({ takings }) => takings));
  return most > 0 ? sums.findIndex(({ takings }) => takings === most) : undefined;
}

/** Nothing without takings. A tap on an hour shows its sum. */
export function hourChartHtml(
  shifts: readonly Started[],
  title: HtmlValue = "Сбор по часу начала смены",
): Html | false {
  const sums = sumsByHour(shifts);
  const peak = peakHour(sums);
  if (peak === undefined) return false;
  return panelHtml({
    title,
    icon: "clock-3",
    note: `пик · ${peak}:00`,
    body: barChartHtml({
      label: "Сбор по часу начала смены",
      points: CHART_HOURS.map((hour) => ({
        label: String(hour),
        title: `${hour}:00 · ${exitsText(sums[hour]?.exits ?? 0)}`,
      })),
      series: [{ label: "сбор", tone: "info", values: CHART_HOURS.map((hour) => sums[hour]?.takings ?? 0) }],
      current: CHART_HOURS.indexOf(peak),
      format: moneyText,
    }),
  });
}

/** What an exit brings by weekday and start. Nothing while there are too few to compare. */
export function hourHeatHtml(shifts: readonly Started[], title: HtmlValue = "Деньги по дням и часам"): Html | false {
  if (shifts.length < FEWEST_FOR_HEAT) return false;
  const [first = 0, last = 0] = [HEAT_HOURS[0], HEAT_HOURS.at(-1)];
  const columnOf = (shift: Started) => {
    const hour = startHour(shift);
    return hour === undefined ? undefined : Math.min(last, Math.max(first, hour));
  };
  const cells = WEEKDAYS_SHORT.flatMap((weekday, row) => {
    const own = shifts.filter(({ date }) => weekdayIndex(date) === row);
    return HEAT_HOURS.map((hour) => {
      const { takings, exits } = sumUp(own.filter((shift) => columnOf(shift) === hour));
      const value = exits > 0 ? takings / exits : 0;
      const words = exits > 0 ? `ср. ${moneyText(value)} · ${exitsText(exits)}` : "пусто";
      return { value, title: `${weekday} ${hour}:00 · ${words}` };
    });
  });
  if (cells.every(({ value }) => value <= 0)) return false;
  const columns = HEAT_HOURS.map((hour) => (hour === first ? `≤${hour}` : hour === last ? `${hour}+` : String(hour)));
  return panelHtml({
    title,
    icon: "grid-3x3",
    note: "ср. сбор смены",
    body: heatHtml({ label: "Деньги по дням и часам", columns, rows: WEEKDAYS_SHORT, cells }),
  });
}
