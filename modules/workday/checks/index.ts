// The administrator's view of the day's checks: their markup, and the indexes through which rows find theirs.
import type { Bridge } from "../../../contracts/bridge";
import type { CheckItem, DayChecksEvent, DayChecksSnapshot } from "../../../contracts/checks";
import type { WorkdayRow } from "../../../contracts/workday";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { checkSourceMeta, nameTokens, pluralChecks } from "../../../lib/domain/checks";
import { publish, requireBridge } from "../../../lib/publish";
import { indexChecks } from "./indexes";
import { type CheckLook, checkLine, checksTable, eventRow, photographerChip, sourceBadge, summaryText } from "./markup";
import { matchRow } from "./matching";
import { minutesSince, sinceBadge } from "./since";

export interface ChecksBridge
  extends Bridge<
    | "getState"
    | "getElements"
    | "formatMoney"
    | "currentCityTz"
    | "renderBetaChecks"
    | "renderChecksMismatch"
    | "refreshRevenueChecksBadges"
    | "bindChecksBoardOnce"
    | "loadCheckDeliveryInbox"
  > {
  startSinceTicker(): void;
}

let boundBridge: ChecksBridge | undefined;

function bind(next: ChecksBridge): void {
  boundBridge = requireBridge("TarkelWorkdayChecks", next);
}

function bridge(): ChecksBridge {
  if (!boundBridge) throw new Error("TarkelWorkdayChecks bridge is not configured");
  return boundBridge;
}

function money(amount: number): string {
  return bridge().formatMoney(amount);
}

function look(): CheckLook {
  const { dayStatus, dayClosedPersisted } = bridge().getState();
  return { money, dayClosed: dayStatus === "closed" || dayClosedPersisted };
}

function paintBoard({ items, total, byPhotographer, events }: DayChecksSnapshot): void {
  const { todayPage, checksBoard, checksSummary, checksByPhotog, checksEmpty, checksBody, checksEvents } =
    bridge().getElements();
  const hasChecks = items.length > 0;
  todayPage?.classList.toggle("has-checks", hasChecks);
  paintText(checksSummary, summaryText(items, money(total)));
  paint(checksByPhotog, html`${byPhotographer.map((entry) => photographerChip(entry, money))}`);
  checksEmpty?.toggleAttribute("hidden", hasChecks);
  // Thousands of elements on a busy evening, rebuilt at every check: not for a board that nobody sees.
  paint(checksBody, html`${hasChecks && !checksBoard?.hidden && checksTable(items, look())}`);
  const feed = events.map((event) => eventRow(event, money));
  paint(checksEvents, html`${events.length > 0 && html`<h3>Мониторинг дня</h3>${feed}`}`);
}

function renderChecksBoard(snapshot: DayChecksSnapshot): void {
  const app = bridge();
  const state = app.getState();
  const indexes = indexChecks(snapshot);
  Object.assign(state, indexes);
  paintBoard(snapshot);
  // While the read has yet to admit these checks, it repaints the feed and the cards itself, once.
  const admitted = state._workdayChecksReadStatus?.status !== "pending";
  if (admitted) app.renderBetaChecks(true);
  app.renderChecksMismatch(indexes._dayChecksFuzzy);
  app.loadCheckDeliveryInbox(false);
  if (admitted) app.refreshRevenueChecksBadges();
  app.bindChecksBoardOnce();
  app.startSinceTicker();
}

function checkSinceMinutes(time: string | null | undefined): number | null {
  return minutesSince(time, bridge().getState().date, bridge().currentCityTz());
}

export const workdayChecks = publish("TarkelWorkdayChecks", {
  bind,
  renderChecksBoard,
  dayChecksInfoForRow: (row: WorkdayRow | null | undefined) => (row ? matchRow(bridge().getState(), row).info : null),
  dayCheckItemsForRow: (row: WorkdayRow | null | undefined) => (row ? matchRow(bridge().getState(), row).items : []),
  checkSinceMinutes,
  checkSinceBadge: (time: string | null | undefined) => sinceBadge(time, checkSinceMinutes(time)),
  betaCheckRowHtml: (item: CheckItem, withName: boolean) => checkLine(item, withName, look()),
  renderDayEventRow: (event: DayChecksEvent) => eventRow(event, money),
  checkSourceBadgeHtml: sourceBadge,
  checkSourceMeta,
  _nameToks: nameTokens,
  _pluralChecks: pluralChecks,
});

declare global {
  var TarkelWorkdayChecks: typeof workdayChecks | undefined;
}
