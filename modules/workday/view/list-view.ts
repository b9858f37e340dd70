/*
 * Turns the day's rows into the list on screen: it puts each row in a group, sorts a copy, counts
 * the groups and then hides what the filter or the fold leaves out. The rows passed in keep their
 * order.
 */
import type { WorkdayRow } from "../../../contracts/workday";
import { BUSINESS_DAY_START_HOUR } from "../../../lib/domain/dates";
import { parseMoney } from "../../../lib/domain/money";
import { rowIsEmpty } from "../../../lib/domain/workday-row";

export const GROUPS = ["active", "pending", "closed"] as const;

export type ShiftGroup = (typeof GROUPS)[number];

interface ShiftListItem {
  row: WorkdayRow;
  /** The row's place in the day, which its card keeps in every order. */
  n: number;
  group: ShiftGroup;
}

export interface ShiftListView {
  view: ShiftListItem[];
  activeCount: number;
  pendingCount: number;
  closedCount: number;
  exits: number;
  filter: "all" | "active" | "closed";
}

type RowTest = (row: WorkdayRow) => boolean;

/**
 * An end time alone closes a shift, even with no start. A start that is still ahead leaves it
 * pending.
 */
function groupOf(row: WorkdayRow, isYetToStart: RowTest): ShiftGroup {
  if (row.endedAt.trim()) return "closed";
  return row.startedAt.trim() && !isYetToStart(row) ? "active" : "pending";
}

/** A start after midnight is late in the business day, not early. A missing start comes last. */
function startRank(row: WorkdayRow): number {
  // A missing minute counts as 0, and text that is no number ends as NaN, which the last line
  // turns into the highest rank. With a day that starts at 6, "01:30" gives (1 + 24) * 60 + 30 =
  // 1530 and so follows "12:00" at 720.
  const [hour = Number.NaN, minute = 0] = row.startedAt ? row.startedAt.split(":").map(Number) : [];
  const rank = (hour < BUSINESS_DAY_START_HOUR ? hour + 24 : hour) * 60 + minute;
  return Number.isNaN(rank) ? Number.MAX_SAFE_INTEGER : rank;
}

function sortRank(row: WorkdayRow, sort: string): number {
  return sort === "rev" ? -parseMoney(row.revenue) : sort === "time" ? startRank(row) : 0;
}

/** Orders and filters for display only. Ended shifts come last also in the list without groups. */
export function betaShiftListView(
  rows: readonly WorkdayRow[],
  sort: string,
  wantedFilter: string,
  grouped: boolean,
  closedCollapsed: boolean,
  isYetToStart: RowTest = () => false,
): ShiftListView {
  const groupRank = (group: ShiftGroup) => (grouped ? GROUPS.indexOf(group) : Number(group === "closed"));
  // Equal ranks keep the order of the day, since the sort is stable.
  const items = rows
    .map((row, index) => ({ row, n: index + 1, group: groupOf(row, isYetToStart) }))
    .sort((a, b) => groupRank(a.group) - groupRank(b.group) || sortRank(a.row, sort) - sortRank(b.row, sort));
  const count = (group: ShiftGroup) => items.filter((item) => item.group === group).length;
  const filter = grouped && (wantedFilter === "active" || wantedFilter === "closed") ? wantedFilter : "all";
  // Asking for the closed group shows it even while it is folded.
  const isShown = ({ group }: ShiftListItem) =>
    filter === "all" ? !(grouped && closedCollapsed && group === "closed") : group === filter;
  return {
    view: items.filter(isShown),
    activeCount: count("active"),
    pendingCount: count("pending"),
    closedCount: count("closed"),
    exits: rows.filter((row) => !rowIsEmpty(row)).length,
    filter,
  };
}
