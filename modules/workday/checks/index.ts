// The day's checks as the administrator sees them in cards and feed, each row with its own.
import type { CheckItem, DayChecksEvent, RowChecksInfo } from "../../../contracts/checks";
import type { Html } from "../../../contracts/html";
import type { WorkdayRow } from "../../../contracts/workday";
import { MOST_CHECKS_LISTED } from "../../../lib/domain/checks";
import { globals } from "../../../lib/globals";
import { host, state } from "../page";
import { canWriteWorkday } from "../write-right";
import { type CheckLook, checkLine, eventRow } from "./markup";
import { isCut, matchRow } from "./matching";
import { minutesSince, sinceBadge } from "./since";

export function money(amount: number): string {
  return globals.formatMoney(amount);
}

function checkLook(): CheckLook {
  const { dayStatus, dayClosedPersisted } = state;
  return { money, dayClosed: dayStatus === "closed" || dayClosedPersisted, mayEdit: canWriteWorkday() };
}

/** A check counts for one row at most, also when its photographer works two shifts. */
export function dayChecksInfoForRow(row: WorkdayRow): RowChecksInfo | null {
  return matchRow(state, row).info;
}

/** Newest first, voided ones included. */
export function dayCheckItemsForRow(row: WorkdayRow): readonly CheckItem[] {
  return matchRow(state, row).items;
}

/** All that a row's card shows of the checks: the very same record until a read changes it. */
export function checksOfRow(row: WorkdayRow): object {
  return matchRow(state, row);
}

/** Whoever misses a check in the list would enter it once more. */
export function missingChecksText(): string {
  return isCut(state) ? `Показаны последние ${MOST_CHECKS_LISTED} чеков дня. Прежние учтены в итогах.` : "";
}

export function checkSinceBadge(time: string | null | undefined): Html {
  return sinceBadge(time, minutesSince(time, state.date, host.city.timezone()));
}

export function betaCheckRowHtml(item: CheckItem, withName: boolean): Html {
  return checkLine(item, withName, checkLook());
}

export function renderDayEventRow(event: DayChecksEvent): Html {
  return eventRow(event, money);
}
