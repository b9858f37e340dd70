// Puts the editor on screen. Everything is patched, so focus, caret and scroll positions stay by themselves.
// While a person's hands are in the editor only its slots follow the state; the frame around them waits.
import { type HtmlValue, html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { editingField, fieldOf, type PlanField, rowElement } from "../editing";
import { type DayPlanEditorState, editable, isCurrent, mobile, type PlanFailure, rowOf } from "../state";
import { persist } from "../stored";
import { comparisonHtml, renderCityPlanForm } from "./city-plan";
import { renderFooter } from "./footer";
import { dateFieldHtml, frameHtml } from "./frame";
import { hiringGuidance } from "./guidance";
import { failureNoticeHtml } from "./notices";
import { isOnScreen, type LoadedEditor } from "./parts";
import { peopleResultsHtml, replacementConfirmHtml, replacementPeopleHtml, replacementVerdictHtml } from "./people";
import { pointListHtml, pointsSummaryHtml, positionPointList } from "./point-list";
import { renderApproval, renderPlanComment } from "./remarks";
import { renderRosterRow } from "./roster-row";
import { shownValues } from "./row-values";
import { renderWeather } from "./weather";

type Slots = Readonly<Record<string, (state: LoadedEditor) => HtmlValue>>;

/** An on-screen keyboard takes more than this; a browser's sliding bars take less. */
const KEYBOARD_MIN_PX = 120;

const SLOTS: Slots = {
  city: renderCityPlanForm,
  comparison: comparisonHtml,
  weather: renderWeather,
  approval: renderApproval,
  comment: renderPlanComment,
  replacementConfirm: replacementConfirmHtml,
};

/** These move their own buttons, or what lies under them, so they wait for a pressed pointer's click. */
const MOVING_SLOTS: Slots = {
  failure: failureNoticeHtml,
  guidance: hiringGuidance,
  points: pointsSummaryHtml,
  people: peopleResultsHtml,
  replacementPeople: replacementPeopleHtml,
  replacementVerdict: replacementVerdictHtml,
  footer: renderFooter,
};

/** Touching a field's value, even with the same text, would end an input method's composition. */
function fill(state: LoadedEditor, place: Element | null, content: HtmlValue): void {
  if (!(state.composing && place?.contains(document.activeElement))) patch(place, html`${content}`);
}

function fillSlots(state: LoadedEditor, slots: Slots): void {
  for (const [name, view] of Object.entries(slots)) {
    const place = state.surface.querySelector(`[data-dp-slot="${name}"]`);
    if (place) fill(state, place, view(state));
  }
}

function fillRows(state: LoadedEditor): void {
  for (const form of state.surface.querySelectorAll<HTMLElement>("[data-dp-row]")) {
    const row = rowOf(state, form.dataset.dpRow ?? "");
    if (!row) continue;
    fill(state, form, renderRosterRow(row, state));
    if (state.pointerActive) continue;
    patch(form.querySelector("[data-dp-point-list]"), pointListHtml(state, row.id, shownValues(state, row).point));
  }
}

/** Brings labels, figures and lists up to date. Safe at any moment, also on every key. */
export function syncStatus(state: DayPlanEditorState): void {
  if (!isOnScreen(state)) return;
  fillRows(state);
  fillSlots(state, SLOTS);
  if (state.pointerActive) state.deferredRender = true;
  else fillSlots(state, MOVING_SLOTS);
  positionPointList(state);
}

/** Hands the sheet the part of the page that the on-screen keyboard leaves visible. */
export function syncViewport(state: DayPlanEditorState): void {
  const { dialog } = state;
  const height = visualViewport?.height ?? innerHeight;
  if (!isCurrent(state) || !height) return;
  dialog.style.setProperty("--dp-viewport-height", `${Math.round(height)}px`);
  dialog.style.setProperty("--dp-viewport-top", `${Math.round(visualViewport?.offsetTop ?? 0)}px`);
  state.viewportBaseline = Math.max(state.viewportBaseline, innerHeight || height);
  const isZoomed = Math.abs((visualViewport?.scale ?? 1) - 1) > 0.05;
  const isCovered = state.viewportBaseline - height > KEYBOARD_MIN_PX;
  dialog.dataset.keyboardOpen = String(editingField(state) !== null && !isZoomed && isCovered);
  if (isOnScreen(state) && !state.pointerActive) fillSlots(state, { footer: renderFooter });
  positionPointList(state);
}

/** Opens whatever hides the failing field. */
function uncover(state: LoadedEditor, { id, inputName }: PlanFailure): void {
  if (id === "city") state.planExpanded = true;
  if (id === "city" || id === "summary") state.mobileRow = "";
  if (!rowOf(state, id)) return;
  state.mobileRow = id;
  if (inputName === "note") state.comments.add(id);
  if (inputName === "mentorEmployeeId" || inputName === "employeeId") state.details.add(id);
}

function focusFailure(state: LoadedEditor, { id, inputName }: PlanFailure): void {
  const field = inputName ? fieldOf(rowElement(state, id) ?? state.surface, inputName) : null;
  field?.closest("details")?.setAttribute("open", "");
  // The close prompt has the focus for its own question.
  if (!state.closePrompt) field?.focus({ preventScroll: true });
  field?.scrollIntoView({ block: "nearest" });
}

function focusAfterRemoval(state: LoadedEditor): void {
  state.focusAfterRemoval = false;
  const heir = mobile() ? "[data-dp-focus-add]" : "[name=employeeSearch]";
  state.surface.querySelector<HTMLElement>(heir)?.focus({ preventScroll: true });
}

export function render(state: DayPlanEditorState): void {
  if (!isOnScreen(state)) return;
  const { surface, failure, replacement } = state;
  state.deferredRender = editable(state) && Boolean(editingField(state) || state.composing || state.pointerActive);
  if (state.deferredRender) {
    syncStatus(state);
    return;
  }
  editingField(state)?.blur();

  if (replacement && rowOf(state, replacement.rowId)?.outcome === "replaced") {
    state.replacement = null;
    persist(state);
  }
  const newFailure = failure === state.revealedFailure ? null : failure;
  state.revealedFailure = failure;
  if (newFailure) uncover(state, newFailure);

  patch(surface, frameHtml(state));
  state.dialog.dataset.mobileEditor = String(rowOf(state, state.mobileRow) !== undefined);
  paint(surface.querySelector("[data-dp-date-field]"), dateFieldHtml(state));
  syncStatus(state);
  // A refused date or a discarded draft leaves the markup as it was, but not the field.
  surface.querySelectorAll<PlanField>("input, textarea, select").forEach(showDrawnValue);
  syncViewport(state);
  if (newFailure) focusFailure(state, newFailure);
  if (state.focusAfterRemoval) focusAfterRemoval(state);
}
