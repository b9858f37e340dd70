// What the board's pure views are given, and the pieces that they share.
import type { HomeDashboardReply, MyDayReply } from "../../../contracts/home";
import type { Html } from "../../../contracts/html";
import type { LiveBoardReply } from "../../../contracts/live-board";
import { type HtmlValue, html } from "../../../lib/dom/html";
import type { Money } from "../format";

/** The running day, the same after the city's midnight, or any other date. */
type DayKind = "today" | "night" | "other";

export interface BoardView {
  dashboard: HomeDashboardReply | undefined;
  myDay: MyDayReply | undefined;
  live: LiveBoardReply | undefined;
  /** The day before, once the race has asked for it. */
  yesterday: HomeDashboardReply | undefined;
  loading: { dashboard: boolean; myDay: boolean };
  dayKind: DayKind;
  money: Money;
  cityTitle(code: string): string;
}

export function dayKindOf(date: string, city: { businessDate(): string; today(): string }): DayKind {
  if (date !== city.businessDate()) return "other";
  return date === city.today() ? "today" : "night";
}

export function waitingHtml(text: string, isBusy = true): Html {
  return html`<p class="homeb-line" role="status" aria-busy="${String(isBusy)}">${text}</p>`;
}

export function sectionHtml(title: HtmlValue, body: HtmlValue, end?: HtmlValue): Html {
  return html`<header class="panel-head"><h3>${title}</h3>${end}</header><div class="panel-body">${body}</div>`;
}

export function placeHtml(place: number, hasTakings = true): Html {
  return html`<span class="homeb-place ${place === 1 && hasTakings ? "is-top" : ""}" role="img" aria-label="Место ${place}">${place}</span>`;
}

/** Sums of two currencies are never compared: each has its own list, in the order of first appearance. */
export function byCurrency<Row extends { currencyCode: string }>(rows: readonly Row[]): Row[][] {
  const currencies = new Set(rows.map(({ currencyCode }) => currencyCode));
  return [...currencies].map((code) => rows.filter(({ currencyCode }) => currencyCode === code));
}
