// Every shift of a period instead of one day's cards. Read-only; the rest of the workday stands down meanwhile.

import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint, paintText } from "../../../lib/dom/paint";
import { type Period, payrollRange } from "../../../lib/domain/calendar";
import { daysText } from "../../../lib/domain/counts";
import { cityDateIso } from "../../../lib/domain/dates";
import { shiftsInWords } from "../../../lib/domain/shift-figures";
import { globals } from "../../../lib/globals";
import { accepted, isSavedCopy, readJson } from "../../../lib/net/api";
import { errorMessage } from "../../../lib/parse";
import { elements, engine, host, state } from "../page";
import { paintBoard } from "../view/board";
import { parseWorkRange, rangeTableHtml, type WorkRange } from "./range-table";
import { maySeeReportsSummary } from "./reports-summary";

const LOAD_FAILED = "Не удалось загрузить выходы за период";

let newestLoad = 0;

function showMode(): void {
  const { rangeMode, rangeFrom, rangeTo } = state;
  elements.rangeFromInput.value = rangeFrom;
  elements.rangeToInput.value = rangeTo;
  elements.businessDateTo.value = rangeTo;
  elements.dateControlTo.toggleAttribute("hidden", !rangeMode);
  elements.rangeView.toggleAttribute("hidden", !rangeMode);
  elements.reportsSummaryButton.toggleAttribute("hidden", !maySeeReportsSummary());
  elements.rangeToggle.classList.toggle("active", rangeMode);
  elements.rangeToggle.setAttribute("aria-pressed", String(rangeMode));
  paintBoard();
}

function renderWorkRange({ from, to, totalExits, totalRevenue, days }: WorkRange): void {
  const { formatDayShort, formatMoney } = globals;
  const { rangeViewTitle, rangeViewMeta, rangeViewEmpty, rangeViewBody } = elements;
  const dayCount = daysText(days.length);
  paintText(rangeViewTitle, `Выходы: ${formatDayShort(from)} — ${formatDayShort(to)}`);
  paintText(rangeViewMeta, `${shiftsInWords(totalExits)} · ${formatMoney(totalRevenue)} сбор · ${dayCount}`);
  rangeViewEmpty.toggleAttribute("hidden", days.length > 0);
  paint(rangeViewBody, days.length ? rangeTableHtml(days) : html``);
}

/** The totals of another period or city must not stand over a table that is not theirs. */
function showWithoutFigures(notice: Html): void {
  const { rangeViewTitle, rangeViewMeta, rangeViewEmpty, rangeViewSaved, rangeViewBody } = elements;
  paintText(rangeViewTitle, "Выходы за период");
  paintText(rangeViewMeta, "—");
  rangeViewEmpty.toggleAttribute("hidden", true);
  rangeViewSaved.toggleAttribute("hidden", true);
  paint(rangeViewBody, notice);
}

export async function loadWorkRange(): Promise<void> {
  const from = state.rangeFrom || state.date;
  if (!state.rangeMode || !from) return;
  const load = ++newestLoad;
  const isWanted = () => load === newestLoad && state.rangeMode;
  if (!globals.liveRefresh.isQuiet) showWithoutFigures(html`<p class="empty" role="status">Загрузка выходов…</p>`);
  try {
    // The period is read once, so takings typed a moment ago have to reach the server first.
    await engine.flushWorkdayPending();
    if (!isWanted()) return;
    const query = { city: host.city.code(), from, to: state.rangeTo || from };
    const answer = await readJson(host.transport, "/api/work-day/range", query);
    if (!isWanted()) return;
    renderWorkRange(parseWorkRange(accepted(answer, LOAD_FAILED)));
    elements.rangeViewSaved.toggleAttribute("hidden", !isSavedCopy(answer));
  } catch (error) {
    if (!isWanted()) return;
    showWithoutFigures(
      html`<div class="empty" role="alert">${icon("cloud-off")}<strong>${errorMessage(error, LOAD_FAILED)}</strong></div>`,
    );
  }
}

function showPeriod({ from, to }: Period, decade?: string): Promise<void> {
  Object.assign(state, { rangeMode: true, rangeFrom: from, rangeTo: to });
  for (const button of document.querySelectorAll<HTMLElement>(".decade-quick")) {
    button.classList.toggle("active", button.dataset.decade === decade);
    button.setAttribute("aria-pressed", String(button.dataset.decade === decade));
  }
  showMode();
  return loadWorkRange();
}

/** Starts at the business date and keeps the last period's end, unless that lies before it. */
export function enterRangeMode(): Promise<void> {
  const { date, rangeTo } = state;
  const endsLater = rangeTo > date;
  return showPeriod({ from: date, to: endsLater ? rangeTo : date });
}

async function applyPeriod(from: string, to: string): Promise<void> {
  if (!from || !to) return host.toast("Выбери дату начала и дату окончания периода");
  if (from > to) host.toast("Даты поменяны местами. Период применён.");
  await showPeriod(from > to ? { from: to, to: from } : { from, to });
}

export async function applyRangeDates(): Promise<void> {
  const { rangeFrom, rangeTo } = state;
  const { rangeFromInput, rangeToInput } = elements;
  // An impossible date reads as an empty one, which would bring the old period back.
  const invalid = [rangeFromInput, rangeToInput].find((field) => !field.validity.valid);
  if (invalid) return host.toast(invalid.validationMessage, "warn");
  return applyPeriod(rangeFromInput.value || rangeFrom, rangeToInput.value || rangeTo);
}

export function applyToolbarEnd(): Promise<void> {
  const { rangeFrom, rangeTo } = state;
  return applyPeriod(rangeFrom, elements.businessDateTo.value || rangeTo);
}

/** A decade stays in the month in which the present period starts. */
export function applyDecadeRange(decade: string): Promise<void> {
  const { rangeFrom, date } = state;
  const month = (rangeFrom || date || cityDateIso(host.city.timezone())).slice(0, 7);
  return showPeriod(payrollRange(month, decade), decade);
}

/** The day was not read while the period was shown, and its date or city may have changed meanwhile. */
export function exitRangeMode(): void {
  newestLoad++;
  state.rangeMode = false;
  showMode();
  if (state.route === "today") engine.loadWorkDay();
}
