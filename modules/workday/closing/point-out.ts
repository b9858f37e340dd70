import type { WorkdayRow } from "../../../contracts/workday";
import { closest, isRendered } from "../../../lib/dom/dom";
import { nextPaint } from "../../../lib/dom/first-frame";
import { typeInto } from "../../../lib/dom/hands";
import { cityWallClock } from "../../../lib/domain/dates";
import { shiftHours } from "../../../lib/domain/salary";
import { rowIsEmpty } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { dayChecksInfoForRow } from "../checks";
import { elements, host, state } from "../page";
import { paintBoard } from "../view/board";
import { runningHours } from "../view/figures";
import { type IncompleteRow, type InvalidAmount, latestEnd } from "./commit-rules";
import { closeButtons } from "./day-status";
import { askForRows, isAskedFor, isLacking, nextAskedRow } from "./lacks";
import type { ChosenDay } from "./open-day";
import { plannedEnd, readPlannedEnds } from "./planned-ends";

const ROW_MARK = "row-incomplete";
const ROW_MARK_MS = 4500;
const PLAN_MARK = "field-required-zaror";
const PLAN_MARK_MS = 3200;
const SCROLL_STEPS = 5;

let rowMarkTimer: ReturnType<typeof setTimeout> | undefined;

function clearRowMarks(): void {
  clearTimeout(rowMarkTimer);
  for (const card of document.querySelectorAll(`.${ROW_MARK}`)) card.classList.remove(ROW_MARK);
}

/** Most fields sit in the cards' details, and a filter or a folded group may hide the cards themselves. */
function unfold(rows: readonly { id: string }[]): void {
  for (const { id } of rows) state._betaOpen.add(id);
  state._betaShiftFilter = "all";
  state._betaClosedCollapsed = false;
  paintBoard();
}

/** A card has a guessed height until it is near the window. Each that grows then pushes the field away again. */
async function bringToMiddle(field: Element | null | undefined): Promise<void> {
  for (let step = 0; step < SCROLL_STEPS; step++) {
    field?.scrollIntoView({ behavior: "instant", block: "center" });
    await nextPaint();
  }
}

export function focusField(row: { id: string }, name: InvalidAmount["field"] | "trainee"): void {
  unfold([row]);
  const selector = `[data-row-id="${CSS.escape(row.id)}"] [data-field="${name}"]`;
  const field = document.querySelector<HTMLElement>(selector);
  field?.focus({ preventScroll: true });
  void bringToMiddle(field);
}

/** Without the focus: an Enter too many would answer what the card asks. */
export function showNote(row: { id: string }): void {
  unfold([]);
  void bringToMiddle(document.querySelector(`#betaList [data-row-id="${CSS.escape(row.id)}"] .workday-note`));
}

/** A mark stays for a moment after its field has been filled, and Enter may come sooner. */
function lackingFields(rowId: string): HTMLElement[] {
  const row = state.rows.find(({ id }) => id === rowId);
  const marked = `#betaList [data-row-id="${CSS.escape(rowId)}"] [data-field][aria-invalid="true"]`;
  const fields = [...document.querySelectorAll<HTMLElement>(marked)];
  return fields.filter(({ dataset }) => row && isLacking(row, dataset.field ?? ""));
}

function rowOf(field: Element): WorkdayRow | undefined {
  const rowId = field.closest<HTMLElement>("[data-row-id]")?.dataset.rowId;
  return state.rows.find(({ id }) => id === rowId);
}

/** The field of an end that is still missing. What it shows is a proposal, which nobody has taken yet. */
function isMissingEnd(field: Element | null): field is HTMLInputElement {
  const row = field && rowOf(field);
  return field instanceof HTMLInputElement && field.dataset.field === "endedAt" && !!row && isLacking(row, "endedAt");
}

/**
 * Most end as planned, or as the shift before where nothing is, but none later than now. Whoever has sold after that was still at
 * work. Where nothing says an end, the takings were last told at work.
 */
function likelyEnd(row: WorkdayRow, endBefore = ""): string {
  const planned = latestEnd(row, [plannedEnd(row) || endBefore]);
  const hours = runningHours(row) ?? 0;
  const isToCome = 0 < hours && hours < shiftHours(row.startedAt, planned);
  const end = isToCome ? cityWallClock(host.city.timezone()).time : planned;
  return latestEnd(row, [end || (row._takingsTypedAt ?? ""), dayChecksInfoForRow(row)?.lastAt ?? ""]);
}

/** Whoever looks elsewhere has taken nothing. A look into another window is no leaving. */
export function dropProposedEnd({ target }: Event): void {
  if (target !== document.activeElement && target instanceof Element && isMissingEnd(target)) target.value = "";
}

/** By row. The closing fills these in by itself, once it has named them. */
export async function proposedEnds(day: ChosenDay): Promise<Map<string, string>> {
  const rows = state.rows.filter((row) => !row.endedAt.trim() && !rowIsEmpty(row));
  if (rows.length) await readPlannedEnds(day);
  const ends = rows.map((row) => [row.id, likelyEnd(row)] as const);
  return new Map(ends.filter(([, end]) => end));
}

/** An end is proposed in the field, selected, so that a key replaces it. */
function enter(field: HTMLElement, left?: WorkdayRow): void {
  // What was typed in the row that is left is read as a time only now.
  field.focus({ preventScroll: true });
  const row = rowOf(field);
  if (!row || !isMissingEnd(field) || field.value) return;
  field.value = likelyEnd(row, left?.endedAt);
  field.select();
}

/** Of sixty shifts as many would unfold, and nobody would find the field that has the focus. */
function goToRow(row: { id: string }, left?: WorkdayRow): void {
  unfold([row]);
  const [field] = lackingFields(row.id);
  if (field) enter(field, left);
  void bringToMiddle(field);
}

export function pointOutLacks(problems: readonly IncompleteRow[]): void {
  clearRowMarks();
  askForRows(problems);
  const [first] = problems;
  if (first) goToRow(first);

  for (const { id, missing } of problems) {
    const card = document.querySelector<HTMLElement>(`#betaList [data-row-id="${CSS.escape(id)}"]`);
    card?.classList.add(ROW_MARK);
    if (card) globals.safelyRunTarkelMotion((motion) => motion.signalError(card, missing.join("|")));
  }
  rowMarkTimer = setTimeout(clearRowMarks, ROW_MARK_MS);
}

/**
 * Enter leads from one field that the closing lacks to the next, whichever card it is in, and from the last one back to the
 * closing: by Tab that would be hundreds of presses, past all that has unfolded.
 */
export function goToNextLack(event: KeyboardEvent): void {
  const field = closest(event, "[data-field]");
  const rowId = field?.closest<HTMLElement>("[data-row-id]")?.dataset.rowId;
  if (event.key !== "Enter" || event.shiftKey || event.isComposing || !field || !rowId || !isAskedFor({ id: rowId }))
    return;
  if (isMissingEnd(field) && field.value) typeInto(field, field.value);
  const left = rowOf(field);
  const lacking = lackingFields(rowId);
  const others = lacking.filter((other) => other !== field);
  const following = others.find((other) => field.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING);
  const row = following ? undefined : nextAskedRow(state.rows, rowId);
  const next = following ?? others[0];
  if (!row && !next && lacking.length) return;
  event.preventDefault();
  if (row) goToRow(row, left);
  else if (next) enter(next, left);
  else {
    askForRows([]);
    closeButtons().find(isRendered)?.focus();
  }
}

export function highlightPlanField(): void {
  const field = elements.planInput;
  if (!field) return;
  field.classList.add(PLAN_MARK);
  field.focus({ preventScroll: true });
  field.scrollIntoView({ behavior: "smooth", block: "center" });
  setTimeout(() => field.classList.remove(PLAN_MARK), PLAN_MARK_MS);
}
