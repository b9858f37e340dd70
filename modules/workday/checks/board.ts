import type { DayChecksSnapshot } from "../../../contracts/checks";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { refreshRevenueChecksBadges, renderChecksMismatch } from "../check-delivery/reconciliation";
import { elements, engine, state } from "../page";
import { renderBetaView } from "../view/board";
import { checkLook, money } from ".";
import { indexChecks } from "./indexes";
import { checksTable, eventRow, photographerChip, summaryText } from "./markup";

function paintBoard({ items, total, byPhotographer, events }: DayChecksSnapshot): void {
  const { todayPage, checksBoard, checksSummary, checksByPhotog, checksEmpty, checksBody, checksEvents } = elements;
  const hasChecks = items.length > 0;
  todayPage.classList.toggle("has-checks", hasChecks);
  paintText(checksSummary, summaryText(items, money(total)));
  paint(checksByPhotog, html`${byPhotographer.map((entry) => photographerChip(entry, money))}`);
  checksEmpty.toggleAttribute("hidden", hasChecks);
  // Thousands of elements on a busy evening, rebuilt at every check: not for a board that nobody sees.
  paint(checksBody, html`${hasChecks && !checksBoard.hidden && checksTable(items, checkLook())}`);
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
