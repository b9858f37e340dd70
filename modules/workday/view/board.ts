import type { BoardPaintOptions } from "../../../contracts/workday-view";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { isMoneyText, parseMoney } from "../../../lib/domain/money";
import { workdayFinanceDisplay } from "../../../lib/domain/shift-figures";
import { showsOneDay } from "../../../lib/domain/workday-row";
import { MINUTE_MS } from "../../../lib/durations";
import { globals } from "../../../lib/globals";
import { oncePerRecord } from "../../../lib/once";
import { preserveWorkdayFocus } from "../card-fields";
import { renderChecksMismatch } from "../check-delivery/reconciliation";
import { elements, engine, host, state } from "../page";
import { betaStripRail } from "../strip-tiles";
import { canWriteWorkday } from "../write-right";
import { paintCards, paintCardsSoon } from "./card-list";
import { paintChecksFeed } from "./checks-feed";
import { paintDeletedShifts } from "./deleted-shifts";
import { paintDuelBanner } from "./duel-banner";
import { leaveToTick, noteRepaint, repaintAfterKeystrokes, repaintIsComing } from "./keystroke";
import { renderMetrics, updateLabels } from "./metrics";
import { paintNearCardsOnly } from "./near-cards";
import { renderDayPlanBar } from "./plan-bars";
import { paintPlanCard, startPlanCard } from "./plan-card";
import { onPatienceOver, workdayReadPresentation, workdayReadStatusText } from "./reads";
import { saveNoteHtml } from "./save-note";
import { buildStripData } from "./strip-data";
import { paintTurnedDay } from "./turned-day";
import { paintWeatherLine } from "./weather-line";

const WEEKDAYS = ["вс", "пн", "вт", "ср", "чт", "пт", "сб"];

/** They stand behind all cards: looking for them was a fourteenth of what a paint without news costs. */
const placesIn = oncePerRecord((board: HTMLElement) => ({
  takings: board.querySelector("[data-workday-cash-revenue]"),
  net: board.querySelector("[data-workday-cash-net]"),
  status: board.querySelector("[data-workday-read-status]"),
}));

/** The figures of the whole day: the tiles, the cash block, the plan, and the line that says how fresh they are. */
function paintSummary(board: HTMLElement): void {
  const read = workdayReadPresentation();
  const data = buildStripData(read);
  state._betaStripData = data;
  betaStripRail.render(data);
  betaStripRail.setup();
  paintPlanCard();
  renderDayPlanBar();

  const money = (amount: number) => workdayFinanceDisplay(data, globals.formatMoney(amount));
  const { takings, net, status: line } = placesIn(board);
  paintText(takings, money(data.rev - (data.addonGross ?? 0)));
  paintText(net, money(data.net));
  const planIsSum = state.plan.trim() !== "" && isMoneyText(state.plan);
  paintText(elements.planShown, planIsSum ? globals.formatMoney(parseMoney(state.plan)) : "");
  const planNote = engine.planNote();
  patch(elements.planNote, html`${planNote && saveNoteHtml(planNote)}`);

  const status = workdayReadStatusText(read);
  const isError = read.state === "error" || state._workdayFinanceState === "error";
  // That there are unsaved changes whoever types knows.
  line?.setAttribute("aria-live", isError ? "polite" : "off");
  paintText(line, status);
  line?.toggleAttribute("hidden", !status);
  line?.classList.toggle("is-error", isError);
}

function paintFrame(board: HTMLElement): void {
  const { todayPage, workdayWeekday } = elements;
  board.toggleAttribute("hidden", state.rangeMode);
  board.classList.toggle("has-shifts", state.rows.length > 0);
  todayPage?.classList.toggle("is-range", state.rangeMode);
  todayPage?.classList.toggle("is-day-closed", state.dayClosedPersisted);
  todayPage?.classList.toggle("is-view-only", !canWriteWorkday());
  paintText(workdayWeekday, WEEKDAYS[new Date(state.date).getUTCDay()] ?? "");
}

/**
 * Called after every keystroke and every live read, so each part changes only what differs. A level that the
 * server confirmed needs nothing special: it is in the row, and a focused select gets it when the focus leaves.
 */
export function paintBoard({ summaryOnly, checksOnly, isNews }: BoardPaintOptions = {}): void {
  const board = elements.betaBoard;
  const full = !summaryOnly && !checksOnly;
  if (!board || (!full && repaintIsComing()) || (checksOnly && leaveToTick())) return;
  paintFrame(board);
  paintWeatherLine();
  if (!showsOneDay(state)) return;
  noteRepaint();
  paintCards(full, isNews);
  paintDeletedShifts();
  paintChecksFeed();
  paintDuelBanner();
  paintSummary(board);
}

/** The figures, and on the cards what differs. The list keeps its order. */
export function refreshSummary(): void {
  paintBoard({ summaryOnly: true });
  renderMetrics();
  updateLabels();
}

function refreshBoard(): void {
  if (showsOneDay(state)) refreshSummary();
}

/** The cards must stay on screen even when the figures around them are broken. */
function paintChrome(): void {
  try {
    renderMetrics();
    updateLabels();
  } catch (error) {
    console.warn("[workday chrome]", error);
  }
}

/** Everything, with the caret where it was. */
export function paintDay(isNews: boolean): void {
  preserveWorkdayFocus(() => {
    paintBoard({ isNews });
    paintChrome();
    if (state._dayChecksByName) renderChecksMismatch();
    // For what the caller changes in the rows right after this. A read has laid all that it brings under them before.
    if (!isNews) paintCardsSoon();
  });
}

export function startBoard(): void {
  const { signal } = host;
  startPlanCard();
  onPatienceOver(refreshBoard);
  repaintAfterKeystrokes(refreshBoard, signal);
  paintNearCardsOnly(elements.betaList, signal);
  addEventListener("tarkel-workday-grouping-change", refreshBoard, { signal });
}

/** Keeps running durations and the minutes since the last check moving while nothing is read. */
export function tickMinutes(signal: AbortSignal): void {
  const tick = () => {
    refreshBoard();
    paintTurnedDay();
  };
  const timer = setInterval(() => document.hidden || tick(), MINUTE_MS);
  signal.addEventListener("abort", () => clearInterval(timer));
}
