/*
 * Turns the packed table of a reply back into full shift objects. A row holds places in a shared
 * list of texts, followed by bare figures, so a name used by many shifts is sent once. The table
 * is checked first, then each row is unpacked by position, and the unpacked list is finally
 * divided into whole exits and point segments.
 */
import type { AnalysisShift, PackedShift, ShiftTable } from "../../../contracts/analysis";
import { isRecord } from "../../../lib/parse";

/**
 * Checks the three lists alone; `exits` and what the rows contain are taken as they come.
 */
function isTable(value: unknown): value is ShiftTable {
  return isRecord(value) && [value.texts, value.rows, value.points].every(Array.isArray);
}

function shiftOf(row: PackedShift, texts: readonly string[]): AnalysisShift {
  // The order is the format: a field moved here shifts the meaning of each one after it.
  const [date, employeeName, employeeKey, pointName, pointKey, level, dayStatus, startTime, ...figures] = row;
  const [revenue = 0, exits = 0, photoSalary = 0, internSalary = 0, plan = 0, ...time] = figures;
  const [total, eligible, eligibleRevenue, eligibleHours, isCurrent, excluded, excludedRevenue, ...reasons] = time;
  const [open, missing, invalid] = reasons;
  // A place that is absent or outside the list reads as an empty text.
  const textAt = (place = -1) => texts[place] ?? "";
  return {
    date: textAt(date),
    employeeName: textAt(employeeName),
    employeeKey: textAt(employeeKey),
    pointName: textAt(pointName),
    pointKey: textAt(pointKey),
    level: textAt(level),
    dayStatus: textAt(dayStatus) === "closed" ? "closed" : "open",
    startTime: textAt(startTime),
    isCurrent: Boolean(isCurrent),
    ...{ revenue, exits, photoSalary, internSalary, plan },
    timeCoverage: {
      ...{ total, eligible, eligibleRevenue, eligibleHours },
      ...{ excluded, excludedRevenue, open, missing, invalid },
    },
  };
}

/** Nothing where the reply has no table: it is a copy from the device, or in the long form. */
export function shiftsOfTable(table: unknown) {
  if (!isTable(table)) return undefined;
  const all = table.rows.map((row) => shiftOf(row, table.texts));
  // Places point into `all`, so a row may serve both lists as the same object; a place without a
  // row is dropped.
  const pointShifts = table.points.flatMap((place) => all[place] ?? []);
  return { shifts: all.slice(0, table.exits), pointShifts };
}
