import type { AnalysisShift } from "../../../contracts/analysis";
import { sumCoverage, tidyDecimal } from "../../../lib/domain/analysis";
import { sumOf } from "../../../lib/domain/money";
import { groupedBy } from "../../../lib/grouped";

/** The key of shifts without a point, or without a name. */
export const UNNAMED = "-";
/** Fewer say nothing about how often a point brings nothing. */
const FEWEST_EXITS = 5;

interface Share {
  key: string;
  name: string;
  takings: number;
  /** A route's exit is shared among its points. */
  exits: number;
}

export interface PointMonth extends Share {
  days: number;
  /** Takings per counted hour. */
  perHour: number | null;
  /** Shifts that ended with nothing; 0 while there are too few exits to tell. */
  emptyShifts: number;
  /** Their exits, in whole per cent of the point's. */
  emptyPercent: number;
  people: Share[];
  shifts: AnalysisShift[];
}

function shareOf(key: string, name: string, shifts: readonly AnalysisShift[]): Share {
  const takings = sumOf(shifts, ({ revenue }) => revenue);
  return { key, name, takings, exits: tidyDecimal(sumOf(shifts, ({ exits }) => exits)) };
}

function byTakings(one: Share, other: Share): number {
  return other.takings - one.takings;
}

function pointMonth(key: string, shifts: AnalysisShift[]): PointMonth {
  const point = shareOf(key, shifts[0]?.pointName ?? "", shifts);
  const empty =
    point.exits >= FEWEST_EXITS ? shifts.filter(({ revenue, isCurrent }) => revenue <= 0 && !isCurrent) : [];
  const people = [...groupedBy(shifts, ({ employeeKey }) => employeeKey)];
  return {
    ...point,
    days: new Set(shifts.map(({ date }) => date)).size,
    perHour: sumCoverage(shifts).rate,
    emptyShifts: empty.length,
    emptyPercent: empty.length > 0 ? Math.round((sumOf(empty, ({ exits }) => exits) / point.exits) * 100) : 0,
    people: people.map(([person, own]) => shareOf(person, own[0]?.employeeName ?? "", own)).sort(byTakings),
    shifts,
  };
}

/** By takings; together they are the month's. */
export function pointsOf(shifts: readonly AnalysisShift[]): PointMonth[] {
  return [...groupedBy(shifts, ({ pointKey }) => pointKey)].map(([key, own]) => pointMonth(key, own)).sort(byTakings);
}
