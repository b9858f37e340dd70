/*
 * Packs two lists of shifts into one table, in which texts are numbers into a shared list and
 * equal rows are stored once for the point shifts. The rows of `shifts` come first, in their order
 * and with repeats, so `exits` need only be their count; `points` holds one row number for each
 * point shift.
 */
import type { AnalysisShift, PackedShift, ShiftTable } from "../../contracts/analysis";

/** Most exits were spent at one point, and stand in both lists as one row. */
export function shiftTable(shifts: readonly AnalysisShift[], pointShifts: readonly AnalysisShift[]): ShiftTable {
  const places = new Map<string, number>();
  const placeOf = (text: string) => {
    const place = places.get(text) ?? places.size;
    places.set(text, place);
    return place;
  };

  function packed(shift: AnalysisShift): PackedShift {
    const { timeCoverage: time } = shift;
    const row: PackedShift = [
      placeOf(shift.date),
      placeOf(shift.employeeName),
      placeOf(shift.employeeKey),
      placeOf(shift.pointName),
      placeOf(shift.pointKey),
      placeOf(shift.level),
      placeOf(shift.dayStatus),
      placeOf(shift.startTime),
      shift.revenue,
      shift.exits,
      shift.photoSalary,
      shift.internSalary,
      shift.plan,
      time.total,
      time.eligible,
      time.eligibleRevenue,
      time.eligibleHours,
      Number(shift.isCurrent),
      time.excluded,
      time.excludedRevenue,
      time.open,
      time.missing,
      time.invalid,
    ];
    // Zeros at the end are cut, so a reader must take an absent column as 0: a row ending in 1, 0,
    // 0 ends with the 1.
    while (row.length > 0 && !row.at(-1)) row.pop();
    return row;
  }

  const rows = shifts.map(packed);
  const known = new Map(rows.map((row, place) => [row.join(), place]));
  const points = pointShifts.map((shift) => {
    const row = packed(shift);
    const place = known.get(row.join()) ?? rows.push(row) - 1;
    known.set(row.join(), place);
    return place;
  });
  return { texts: [...places.keys()], rows, exits: shifts.length, points };
}
