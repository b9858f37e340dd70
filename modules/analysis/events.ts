/*
 * Connects clicks, typing, month choices and scrubbing on the analysis screens to calls on a
 * bridge. Listeners are delegated to containers, so boards may be redrawn without binding again.
 * Handlers write to the one state object taken from the bridge, then ask for a repaint or a load
 * that reads it; the write has to come first.
 */
import { type BridgeOf, choice, delegate, field, marked, repainting } from "../../lib/dom/delegate";
import { closest } from "../../lib/dom/dom";
import { scrubDays } from "./scrub";

/**
 * `as const` keeps the exact names, from which the type of the bridge is made; a call missing here
 * cannot be used below.
 */
export const ANALYSIS_CALLS = [
  "getState",
  "currentMonthStr",
  "loadAnalysis",
  "loadPoints",
  "loadStaffAnalysis",
  "renderAnalysisBetaActive",
  "renderPointsBeta",
  "renderStaffBeta",
  "ajFlashRow",
  "aj2HandleClick",
  "analysisBetaLabRouteActive",
  "analysisBetaAnyRouteActive",
  "pbToggleMap",
  "pbStartBind",
  "pbGotoPoint",
] as const;

/** The board may draw a new search field; the person goes on typing where they were. */
function keepTyping({ id, selectionStart, selectionEnd }: HTMLInputElement, repaint: () => void): void {
  // The caret was read when the parameters were unpacked, before the repaint could remove the old
  // field.
  repaint();
  const drawn = document.getElementById(id);
  // Nothing to restore if the field is gone or the board left it in place with the focus.
  if (!(drawn instanceof HTMLInputElement) || drawn === document.activeElement) return;
  drawn.focus();
  // Input types without a text selection report `null`, and setting a range on them would throw.
  if (selectionStart !== null) drawn.setSelectionRange(selectionStart, selectionEnd);
}

export function bindAnalysisEvents(bridge: BridgeOf<typeof ANALYSIS_CALLS>): void {
  // Taken once and kept, so the bridge must go on using this same object.
  const state = bridge.getState();
  const changePoints = repainting(state, () => bridge.renderPointsBeta());
  const changeStaff = repainting(state, () => bridge.renderStaffBeta());
  // Keyed by route. On any other route the month is stored and nothing is loaded.
  const monthReads: Record<string, () => unknown> = {
    analysis: () => bridge.loadAnalysis(),
    staff: () => bridge.loadStaffAnalysis(),
    points: () => bridge.loadPoints(),
  };

  function chooseMonth(select: HTMLSelectElement): void {
    // The current month is held as none, so that the screens follow when it turns.
    state.analysisMonth = select.value && select.value !== bridge.currentMonthStr() ? select.value : null;
    // These screens do not repaint while a field has the focus.
    select.blur();
    monthReads[state.route]?.();
  }

  function scrollToSection({ dataset }: HTMLElement): boolean {
    // `false` passes the click on to the rules after this one.
    if (bridge.analysisBetaLabRouteActive() !== true) return false;
    document.getElementById(dataset.ablScroll ?? "")?.scrollIntoView({ behavior: "smooth", block: "start" });
    return true;
  }

  function openScrubbedDay(day: string | undefined): void {
    // Stamped even when no day was chosen, so a cancelled scrub leaves its time too.
    state._zarorScrubTs = Date.now();
    if (!day) return;
    state._ajbZarorDay = day;
    bridge.renderAnalysisBetaActive();
  }

  function startScrub(strip: HTMLElement, event: PointerEvent): void {
    // The primary button alone starts a scrub, and only while an analysis route is active.
    if (event.button === 0 && bridge.analysisBetaAnyRouteActive() === true) scrubDays(strip, event, openScrubbedDay);
  }

  // The order matters: a handler that declines lets the next matching rule try. The board's rule
  // matches every click inside the content, so it stands after the flash and scroll marks and
  // before the point cards, which get what the board did not take. A link inside a card keeps its
  // click and the card does not open.
  delegate("click", "#overviewContent", [
    marked("data-aj-flash", (date) => bridge.ajFlashRow(date)),
    ["[data-abl-scroll]", scrollToSection],
    ["#overviewContent", (_content, event) => bridge.aj2HandleClick(event) === true],
    marked("data-pb-filter", (pointsBetaFilter) => changePoints({ pointsBetaFilter })),
    ["#pbMapToggle", () => bridge.pbToggleMap()],
    ["#pbBindCancel", () => changePoints({ pbBindName: null })],
    marked("data-pb-bind", (point) => bridge.pbStartBind(point)),
    marked("data-pb-goto", (point, _card, event) => closest(event, "a") ?? bridge.pbGotoPoint(point)),
  ]);
  delegate("pointerdown", "#overviewContent", [[".aj2-p-strip", startScrub]]);
  delegate("input", "#overviewContent", [
    field("#pbSearch", (search) => keepTyping(search, () => changePoints({ pointsBetaSearch: search.value }))),
    field("#sbSearch", (search) => keepTyping(search, () => changeStaff({ staffBetaSearch: search.value }))),
  ]);
  // Heard on the whole body, so a month select outside the content works too.
  delegate("change", "body", [choice("[data-analysis-month]", chooseMonth)]);
}
