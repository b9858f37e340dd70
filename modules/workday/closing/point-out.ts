import { globals } from "../../../lib/globals";
import { elements, state } from "../page";
import { renderBetaView } from "../view/board";
import { type IncompleteRow, type InvalidAmount, REQUIRED_SHIFT_FIELDS } from "./commit-rules";

const ROW_MARK = "row-incomplete";
const ROW_MARK_MS = 4500;
const PLAN_MARK = "field-required-zaror";
const PLAN_MARK_MS = 3200;
const TO_THE_MIDDLE: ScrollIntoViewOptions = { behavior: "smooth", block: "center" };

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

export function focusInvalidAmount(amount: InvalidAmount): void {
  unfold([amount]);
  const selector = `[data-row-id="${CSS.escape(amount.id)}"] [data-field="${amount.field}"]`;
  const field = document.querySelector<HTMLElement>(selector);
  field?.focus({ preventScroll: true });
  field?.scrollIntoView(TO_THE_MIDDLE);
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
  (fields.find((field) => field?.value.trim() === "") ?? card)?.scrollIntoView(TO_THE_MIDDLE);
  rowMarkTimer = setTimeout(clearRowMarks, ROW_MARK_MS);
}

export function highlightPlanField(): void {
  const field = elements.planInput;
  if (!field) return;
  field.classList.add(PLAN_MARK);
  field.focus({ preventScroll: true });
  field.scrollIntoView(TO_THE_MIDDLE);
  setTimeout(() => field.classList.remove(PLAN_MARK), PLAN_MARK_MS);
}
