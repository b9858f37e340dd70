// What needs action: the days that nobody closed, which lead to their workday, and the server's other warnings.
import type { MyDayAlert } from "../../../contracts/home";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { cityDot } from "../../../lib/domain/city";
import { dottedDate, isIsoDate } from "../../../lib/domain/dates";
import { sumOf } from "../../../lib/domain/money";
import { alertIconHtml } from "../alert-icons";
import { type BoardView, sectionHtml, waitingHtml } from "./view";

/**
 * Limits the other warnings alone; unclosed days are counted apart and do not use up these places.
 */
const OTHERS_SHOWN = 8;

/** The panel names the city by itself, so a text that begins with it loses it. */
function alertText({ text, title }: MyDayAlert): string {
  // With the title «Казань», the text «Казань: план отстаёт» becomes «План отстаёт». The colon and
  // the space belong to the prefix, so a text that merely starts with the same word stays whole,
  // as does any text when the title is empty.
  const [whole, prefix] = [text.trim(), `${title.trim()}: `];
  const rest = title && whole.startsWith(prefix) ? whole.slice(prefix.length) : whole;
  return rest.charAt(0).toUpperCase() + rest.slice(1);
}

function unclosedDates({ dates = [] }: MyDayAlert): string[] {
  // Cut to the day, so two moments of one date count once; whatever is not an ISO date is dropped.
  // ISO dates sort as text in the order of time, so the first is the earliest.
  return [...new Set(dates.map((date) => date.slice(0, 10)).filter(isIsoDate))].sort();
}

function datesLabel(alert: MyDayAlert): string {
  // An alert without a usable date falls back to its number: a value of 3 reads «3 дн.».
  return unclosedDates(alert).map(dottedDate).join(", ") || `${alert.value ?? 0} дн.`;
}

/**
 * A press leads to the earliest unclosed day of the city. Without dates the mark is undefined and
 * the city alone is told.
 */
function dayMarks(alert: MyDayAlert): Html {
  return marksHtml({
    "data-record": true,
    "data-key": alert.city,
    "data-homeb-today-city": alert.city,
    "data-homeb-date": unclosedDates(alert)[0],
  });
}

/**
 * Three shapes: nothing without alerts, one button straight to the day for a single city, and a
 * group that folds for several.
 */
function unclosedHtml({ cityTitle }: BoardView, alerts: readonly MyDayAlert[], isUnfolded: boolean): Html | undefined {
  const [only] = alerts;
  if (!only) return undefined;
  // An alert is there because something is unclosed, so a missing or zero value is shown as 1.
  if (alerts.length === 1)
    return html`<button class="homeb-row" type="button"${dayMarks(only)}>
      ${alertIconHtml("unclosed", "tone-warn")}
      <span class="homeb-text"><b>Незакрытые дни — ${only.value || 1}</b><span class="note">${datesLabel(only)} · открыть Рабочий день</span></span>
      <span class="note">${cityTitle(only.city)}</span>${icon("chevron-right")}
    </button>`;
  // One button for each city, with the same marks as the single row above, so both shapes lead to
  // the day in the same way.
  const cities = alerts.map(
    (alert) => html`<button class="homeb-row homeb-open-city" type="button"${dayMarks(alert)}>
      ${cityDot(alert.city)}<span>${cityTitle(alert.city) || alert.title}</span><span class="note">${datesLabel(alert)}</span>${icon("chevron-right")}
    </button>`,
  );
  // The head adds up days, not cities: values of 2 and 3 read as 5 days in 2 cities. The cities
  // are written only when unfolded, and the state comes from the caller.
  return html`<div class="homeb-group">
    <button class="homeb-row" type="button" aria-expanded="${String(isUnfolded)}" data-homeb-alerts-toggle>
      ${alertIconHtml("unclosed", "tone-warn")}
      <span class="homeb-text"><b>Незакрытые дни — ${sumOf(alerts, ({ value }) => value ?? 0)}</b><span class="note">в ${alerts.length} городах · тап — раскрыть</span></span>
      ${icon("chevron-down", "homeb-fold")}
    </button>
    ${isUnfolded && cities}
  </div>`;
}

/**
 * The headline goes first, then the shortened text, then the bare title. Any level but «bad» is
 * drawn in the warning tone.
 */
function otherHtml({ cityTitle }: BoardView, alert: MyDayAlert): Html {
  const reason = alert.reason?.trim();
  return html`<div class="homeb-row">
    ${alertIconHtml(alert.kind, alert.level === "bad" ? "tone-bad" : "tone-warn")}
    <span class="homeb-text"><b>${alert.headline || alertText(alert) || alert.title}</b>${reason && html`<span class="note">${reason}</span>`}</span>
    ${alert.city && html`<span class="note">${cityTitle(alert.city)}</span>`}
  </div>`;
}

/** Nothing when all is well. */
export function alertsHtml(view: BoardView, isUnfolded: boolean): Html | undefined {
  const title = html`${icon("flame")}Что требует внимания`;
  const alerts = view.myDay?.alerts;
  // No list yet is not an empty list: while the day loads, the section says so, and once loading
  // is over without data it disappears.
  if (!alerts) return view.loading.myDay ? sectionHtml(title, waitingHtml("Загружаю данные дня…")) : undefined;
  if (!alerts.length) return undefined;
  const unclosed = alerts.filter(({ kind }) => kind === "unclosed");
  // Cut after the filter, so the first eight of the other warnings stay in the server's order,
  // however many cities have unclosed days.
  const others = alerts.filter(({ kind }) => kind !== "unclosed").slice(0, OTHERS_SHOWN);
  return sectionHtml(title, [unclosedHtml(view, unclosed, isUnfolded), others.map((alert) => otherHtml(view, alert))]);
}
