// The administrator's view of the day's checks: their markup, and the indexes through which rows find theirs.
import type { CheckItem, DayChecksEvent, DayChecksSnapshot, RowChecksInfo } from "../../../contracts/checks";
import type { Html } from "../../../contracts/html";
import type { WorkdayRow } from "../../../contracts/workday";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { refreshRevenueChecksBadges, renderChecksMismatch } from "../check-delivery/reconciliation";
import { elements, engine, host, state } from "../page";
import { renderBetaView } from "../view/board";
import { canWriteWorkday } from "../write-right";
import { indexChecks } from "./indexes";
import { type CheckLook, checkLine, checksTable, eventRow, photographerChip, summaryText } from "./markup";
import { matchRow } from "./matching";
import { minutesSince, sinceBadge } from "./since";

function money(amount: number): string {
  return globals.formatMoney(amount);
}

function look(): CheckLook {
  const { dayStatus, dayClosedPersisted } = state;
  return { money, dayClosed: dayStatus === "closed" || dayClosedPersisted, mayEdit: canWriteWorkday() };
}

function paintBoard({ items, total, byPhotographer, events }: DayChecksSnapshot): void {
  const { todayPage, checksBoard, checksSummary, checksByPhotog, checksEmpty, checksBody, checksEvents } = elements;
  const hasChecks = items.length > 0;
  todayPage.classList.toggle("has-checks", hasChecks);
  paintText(checksSummary, summaryText(items, money(total)));
  paint(checksByPhotog, html`${byPhotographer.map((entry) => photographerChip(entry, money))}`);
  checksEmpty.toggleAttribute("hidden", hasChecks);
  // Thousands of elements on a busy evening, rebuilt at every check: not for a board that nobody sees.
  paint(checksBody, html`${hasChecks && !checksBoard.hidden && checksTable(items, look())}`);
  const feed = events.map((event) => eventRow(event, money));
  paint(checksEvents, html`${events.length > 0 && html`<h3>Мониторинг дня</h3>${feed}`}`);
}

/** Paints the checks board and replaces the indexes through which rows find their checks. */
export function renderChecksBoard(snapshot: DayChecksSnapshot): void {
  const indexes = indexChecks(snapshot);
  Object.assign(state, indexes);
  paintBoard(snapshot);
  // While the read has yet to admit these checks, it repaints the feed and the cards itself, once.
  const admitted = state._workdayChecksReadStatus?.status !== "pending";
  if (admitted) renderBetaView({ checksOnly: true });
  renderChecksMismatch();
  engine.loadCheckDeliveryInbox(false);
  if (admitted) refreshRevenueChecksBadges();
}

/** A check counts for one row at most, also when its photographer works two shifts. */
export function dayChecksInfoForRow(row: WorkdayRow): RowChecksInfo | null {
  return matchRow(state, row).info;
}

/** Newest first, voided ones included. */
export function dayCheckItemsForRow(row: WorkdayRow): readonly CheckItem[] {
  return matchRow(state, row).items;
}

const texts = new WeakMap<object, string>();

/** All that a row's card shows of the checks, to tell whether a new read changes it. */
export function checksTextOfRow(row: WorkdayRow): string {
  const match = matchRow(state, row);
  const text = texts.get(match) ?? JSON.stringify(match);
  texts.set(match, text);
  return text;
}

export function checkSinceBadge(time: string | null | undefined): Html {
  return sinceBadge(time, minutesSince(time, state.date, host.city.timezone()));
}

export function betaCheckRowHtml(item: CheckItem, withName: boolean): Html {
  return checkLine(item, withName, look());
}

export function renderDayEventRow(event: DayChecksEvent): Html {
  return eventRow(event, money);
}
