import { nextPaint } from "../../../lib/dom/first-frame";
import { globals } from "../../../lib/globals";
import { elements, state } from "../page";
import { renderBetaView } from "../view/board";
import { type IncompleteRow, type InvalidAmount, REQUIRED_SHIFT_FIELDS } from "./commit-rules";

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
  renderBetaView();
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

export function highlightIncompleteRows(problems: readonly IncompleteRow[]): void {
  clearRowMarks();
  unfold(problems);

  for (const { id, missing } of problems) {
    for (const card of document.querySelectorAll<HTMLElement>(`[data-row-id="${CSS.escape(id)}"]`)) {
      card.classList.add(ROW_MARK);
      globals.safelyRunTarkelMotion((motion) => motion.signalError(card, missing.join("|")));
    }
  }
  // On a phone an unfolded card is taller than the screen, and its middle shows none of these fields.
  const card = document.querySelector(`.${ROW_MARK}`);
  const fields = REQUIRED_SHIFT_FIELDS.map(([name]) => card?.querySelector<HTMLInputElement>(`[data-field="${name}"]`));
  void bringToMiddle(fields.find((field) => field?.value.trim() === "") ?? card);
  rowMarkTimer = setTimeout(clearRowMarks, ROW_MARK_MS);
}

export function highlightPlanField(): void {
  const field = elements.planInput;
  if (!field) return;
  field.classList.add(PLAN_MARK);
  field.focus({ preventScroll: true });
  field.scrollIntoView({ behavior: "smooth", block: "center" });
  setTimeout(() => field.classList.remove(PLAN_MARK), PLAN_MARK_MS);
}
