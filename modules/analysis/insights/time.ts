// «Время»: which weeks, weekdays and meetings of a point with a weekday bring most.

import type { AnalysisShift } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { tidyDecimal } from "../../../lib/domain/analysis";
import { datesOfMonth, WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { sumOf } from "../../../lib/domain/money";
import { averageDay } from "../../../lib/domain/verdicts";
import { groupedBy } from "../../../lib/grouped";
import { barChartHtml } from "../../../lib/screen/charts/bars";
import { rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { panelHtml } from "../../../lib/screen/look/panels";
import { exitsText, moneyText } from "../days/words";
import type { MonthSheet } from "../month/sheet";
import type { MonthStats } from "../month/stats";

interface Week {
  /** From the first of the month, by seven days; the fifth has what is left. */
  index: number;
  takings: number;
  /** On an average day; null before one has ended. */
  perDay: number | null;
  exits: number;
  /**
   * Only days with exits are counted, so a week may show fewer than seven.
   */
  days: number;
  rank: "best" | "weakest" | undefined;
}

/** Ranked by their average day, for the last one is short. The running week has no rank yet. */
export function weeksOf({ days, todayDate }: Pick<MonthSheet, "days" | "todayDate">): Week[] {
  // Days 1 to 7 give 0, day 8 gives 1 and day 29 gives 4. These are sevens from the first of the
  // month, not calendar weeks.
  const weekOf = (date: string) => Math.floor((Number(date.slice(8)) - 1) / 7);
  const weeks = [
    ...groupedBy(
      days.filter(({ exits }) => exits > 0),
      ({ date }) => String(weekOf(date)),
    ),
  ]
    .map(([index, own]) => ({
      index: Number(index),
      takings: sumOf(own, ({ takings }) => takings),
      perDay: averageDay(own, todayDate, ({ takings }) => takings),
      exits: tidyDecimal(sumOf(own, ({ exits }) => exits)),
      days: own.length,
      isRunning: own.some(({ date }) => date === todayDate),
    }))
    .sort((one, other) => one.index - other.index);
  // The running week is set aside before ranking but stays in the result, where it gets no rank.
  const finished = weeks.filter(({ isRunning }) => !isRunning);
  // `toSorted` copies, so `weeks` keeps its order by date for the rows.
  const [best] = finished.toSorted((one, other) => (other.perDay ?? 0) - (one.perDay ?? 0));
  const [weakest] = finished.toSorted((one, other) => (one.perDay ?? 0) - (other.perDay ?? 0));
  // The best is tested first: when just one week has finished it is both best and weakest, and
  // gets «best». The helper flag is removed here, as `Week` does not have it.
  return weeks.map(({ isRunning: _, ...week }) => ({
    ...week,
    rank: week.index === best?.index ? "best" : week.index === weakest?.index ? "weakest" : undefined,
  }));
}

/**
 * Needs at least two weeks with exits. The last label is cut at the month's end: index 4 reads
 * 29–31 in July and 29–30 in June, and the bars show the average day, so that a short week is not
 * put at a disadvantage.
 */
export function weeksHtml(sheet: MonthSheet): Html | false {
  const [weeks, lastDay] = [weeksOf(sheet), datesOfMonth(sheet.month).length];
  return (
    weeks.length > 1 &&
    panelHtml({
      title: "Недели месяца",
      icon: "rows-3",
      note: "средний день недели",
      body: rankedBarsHtml({
        format: moneyText,
        rows: weeks.map(({ index, takings, perDay, exits, days, rank }) => ({
          label: html`${7 * index + 1}–${Math.min(7 * index + 7, lastDay)}${rank && html` <span class="note">${rank === "best" ? "лучшая" : "слабая"}</span>`}`,
          value: perDay ?? 0,
          text: moneyText(perDay),
          tone: rank === "best" ? "good" : rank === "weakest" ? "bad" : "muted",
          note: `${days} дн · ${exitsText(exits)} · ${moneyText(takings)}`,
        })),
      }),
    })
  );
}

/** Of the closed days only: a running one would weaken its weekday. */
export function weekdaysHtml({ closed }: MonthStats): Html | false {
  // A weekday without closed days stays in the list as null. Removing it would shift the later
  // values under the wrong labels.
  const values = WEEKDAYS_SHORT.map((_, weekday) => {
    const own = closed.filter(({ date }) => weekdayIndex(date) === weekday);
    return own.length > 0 ? sumOf(own, ({ takings }) => takings) / own.length : null;
  });
  // The nulls are left out for the maximum and for the count. At least two known weekdays are
  // required, so the maximum is never taken of an empty list; among equal ones the first is
  // highlighted.
  const known = values.filter((value) => value !== null);
  return (
    known.length > 1 &&
    panelHtml({
      title: "Дни недели",
      icon: "calendar-days",
      note: "средний сбор закрытого дня",
      body: barChartHtml({
        label: "Дни недели",
        points: WEEKDAYS_SHORT.map((label) => ({ label })),
        series: [{ label: "средний сбор", tone: "info", values }],
        current: values.indexOf(Math.max(...known)),
        format: moneyText,
      }),
    })
  );
}

/**
 * The limits for pairs: rows in all, exits of one pair, pairs needed for the panel to appear, and
 * pairs shown.
 */
const PAIRS = { shifts: 15, exits: 3, least: 3, shown: 5 };

interface Pair {
  point: string;
  weekday: number;
  exits: number;
  perExit: number;
}

/** A route's exit is shared among its points. */
export function bestPairs(shifts: readonly AnalysisShift[]): Pair[] {
  // The size is checked before rows without a point name are dropped, so it speaks of the whole
  // month.
  if (shifts.length < PAIRS.shifts) return [];
  const placed = shifts.filter(({ pointName }) => pointName);
  // The key joins point and weekday, so all Saturdays of one point fall together. Every row of a
  // group shares both, and its first row is enough to name the pair.
  const pairs = [...groupedBy(placed, ({ pointKey, date }) => `${pointKey} ${weekdayIndex(date)}`).values()]
    .map((own) => {
      // Exits may be fractions: six halves of a route make 3 and just pass the limit, and with
      // takings of 12000 the pair earns 4000 for an exit. Groups with too few exits, zero among
      // them, are filtered out before their quotient is sorted.
      const exits = tidyDecimal(sumOf(own, (shift) => shift.exits));
      return {
        point: own[0]?.pointName ?? "",
        weekday: weekdayIndex(own[0]?.date ?? ""),
        exits,
        perExit: sumOf(own, ({ revenue }) => revenue) / exits,
      };
    })
    .filter(({ exits }) => exits >= PAIRS.exits)
    .sort((one, other) => other.perExit - one.perExit)
    .slice(0, PAIRS.shown);
  // One or two pairs make no ranking, so fewer than three give an empty list.
  return pairs.length < PAIRS.least ? [] : pairs;
}

/**
 * Reads `pointShifts`, where a route is split by point, and gives false without pairs so that the
 * panel is left out.
 */
export function pairsHtml({ pointShifts = [] }: MonthSheet): Html | false {
  const pairs = bestPairs(pointShifts);
  return (
    pairs.length > 0 &&
    panelHtml({
      title: "Лучшие связки точка × день",
      icon: "puzzle",
      note: "средний сбор выхода",
      body: rankedBarsHtml({
        tone: "info",
        format: moneyText,
        rows: pairs.map(({ point, weekday, exits, perExit }) => ({
          label: html`${typed(point)} × <span>${WEEKDAYS_SHORT[weekday]}</span>`,
          value: perExit,
          note: exitsText(exits),
        })),
      }),
      foot: "от трёх выходов · маршруты распределены",
    })
  );
}
