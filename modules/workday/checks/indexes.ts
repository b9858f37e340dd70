/*
 * Turns a parsed snapshot into the maps through which rows find their checks: totals and lists of
 * checks, by employee id and by name key. Photographers' totals are split from the rest of the
 * snapshot and gain the time of their latest unvoided check.
 */
import type { CheckItem, DayChecksSnapshot, PhotographerChecksTotal, RowChecksInfo } from "../../../contracts/checks";
import { latestCheckTimeIndex, nameKey } from "../../../lib/domain/checks";
import { oncePerRecord } from "../../../lib/once";

export function entryInfo({ amount, count, lastAt = null }: PhotographerChecksTotal): RowChecksInfo {
  // An amount of 1500.5 becomes 1501 here, while `_dayChecksFuzzy` keeps the exact sum.
  return { amount: Math.round(amount), count, lastAt };
}

function groupBy(items: readonly CheckItem[], keyOf: (item: CheckItem) => string): Map<string, CheckItem[]> {
  const groups = new Map<string, CheckItem[]>();
  for (const item of items) {
    const group = groups.get(keyOf(item)) ?? [];
    group.push(item);
    groups.set(keyOf(item), group);
  }
  return groups;
}

/**
 * Checks without a shift all gather under the empty key.
 */
export const checksByShift = oncePerRecord((items: readonly CheckItem[]) => groupBy(items, (item) => item.shiftId));

/** The state fields through which rows find their checks. They are replaced together, so no reader sees a mix. */
export function indexChecks({ byPhotographer, ...data }: DayChecksSnapshot) {
  // Voided checks set no latest time, yet stay in the item groups, which read `data.items`.
  const active = data.items.filter((item) => !item.voided);
  const { byEmployeeId } = latestCheckTimeIndex(active);
  // A namesake's check under an employee id says nothing about somebody who is known by name only.
  const { byName } = latestCheckTimeIndex(active.filter((item) => !item.employeeId));
  const entries = byPhotographer.map((entry) => ({
    ...entry,
    lastAt: (entry.employeeId ? byEmployeeId.get(entry.employeeId) : byName.get(nameKey(entry.name))) ?? null,
  }));
  const bound = entries.filter((entry) => entry.employeeId);
  // When two entries share a name key, the later one replaces the earlier in `_dayChecksByName`.
  return {
    _dayChecksData: data,
    _dayChecksFuzzy: entries,
    _dayChecksByEmpId: new Map(bound.map((entry) => [entry.employeeId, entryInfo(entry)])),
    _dayChecksByName: new Map(entries.map((entry) => [nameKey(entry.name), entryInfo(entry)])),
    _dayChecksItemsByEmpId: groupBy(
      data.items.filter((item) => item.employeeId),
      (item) => item.employeeId,
    ),
    _dayChecksItemsByName: groupBy(data.items, (item) => nameKey(item.employeeName)),
  };
}
