import { closest } from "../../lib/dom/dom";
import { isControl, showDrawnValue } from "../../lib/dom/patch-fields";
import { addDaysIso } from "../../lib/domain/dates";
import { globals } from "../../lib/globals";
import { errorMessage } from "../../lib/parse";
import { elements, engine, host, state } from "./page";

type Field = HTMLInputElement | HTMLSelectElement;

function asField(target: unknown): Field | undefined {
  return target instanceof HTMLInputElement || target instanceof HTMLSelectElement ? target : undefined;
}

function rowIdOf(element: Element): string | undefined {
  return element.closest<HTMLElement>("[data-row-id]")?.dataset.rowId;
}

function cardSelector(rowId: string): string {
  return `#betaList [data-row-id="${CSS.escape(rowId)}"]`;
}

/** The fields that Enter walks through, in the order of the page. */
function fieldsOfList(): Field[] {
  const fields = document.querySelectorAll<Field>(
    "#betaList :is(input, select):enabled:not([readonly], [type=hidden])",
  );
  return [...fields].filter((field) => !field.closest("[hidden]"));
}

function handleTableKeydown(event: KeyboardEvent): void {
  const field = asField(event.target);
  if (!field || event.key !== "Enter" || event.defaultPrevented || event.shiftKey || event.isComposing) return;
  event.preventDefault();
  const fields = fieldsOfList();
  const next = fields[fields.indexOf(field) + 1];
  if (next) next.focus();
  else field.blur();
}

function handleFieldFocus(event: Event): void {
  const field = asField(event.target);
  if (!field) return;
  const hint = fieldsOfList().at(-1) === field ? "done" : "next";
  if (field.enterKeyHint !== hint) field.enterKeyHint = hint;
}

/** The board keeps its fields through a repaint; this is for the day when one has been replaced after all. */
export function preserveWorkdayFocus<Result>(repaint: () => Result): Result {
  const field = asField(document.activeElement);
  const rowId = field && rowIdOf(field);
  const name = field?.dataset.field;
  const [start, end] = field instanceof HTMLInputElement ? [field.selectionStart, field.selectionEnd] : [null, null];
  const result = repaint();
  if (!rowId || !name || field.isConnected) return result;
  const successor = asField(document.querySelector(`${cardSelector(rowId)} [data-field="${CSS.escape(name)}"]`));
  successor?.focus({ preventScroll: true });
  if (successor instanceof HTMLInputElement && start !== null) successor.setSelectionRange(start, end);
  return result;
}

/** The newest row's card is not the last on the page: ended shifts stand below it. */
export function focusLastWorkdayRow(): void {
  const row = state.rows.at(-1);
  if (!row) return;
  const focusName = () => {
    const name = document.querySelector<HTMLElement>(`${cardSelector(row.id)} [data-field="employee"]`);
    name?.focus({ preventScroll: true });
    name?.scrollIntoView({ block: "center" });
    return name;
  };
  // At once where possible: a phone opens its keyboard only for a focus that follows the tap directly.
  if (!focusName()) requestAnimationFrame(focusName);
}

async function editRow(event: Event): Promise<void> {
  try {
    await engine.handleTableInput(event);
  } catch (error) {
    if (isControl(event.target)) showDrawnValue(event.target);
    host.toast(errorMessage(error, "Не удалось изменить выход"), "error");
  }
}

export function addRow(): void {
  try {
    engine.addRow();
  } catch (error) {
    host.toast(errorMessage(error, "Не удалось добавить выход"), "error");
  }
}

export function wireWorkdayControls(): void {
  const list = elements.betaList;
  for (const type of ["input", "change", "focusout"]) list.addEventListener(type, editRow);
  list.addEventListener("keydown", handleTableKeydown);
  list.addEventListener("focusin", handleFieldFocus);
  elements.todayPage.addEventListener("click", (event) => {
    const step = closest(event, "[data-date-step]")?.dataset.dateStep;
    // The field has the day that was chosen last; its rows may wait for a typed sum to be saved.
    const shown = globals.elements.businessDate?.value || state.date;
    if (step) void globals.openBusinessDate(addDaysIso(shown, Number(step)));
    const date = closest(event, "[data-open-date]")?.dataset.openDate;
    if (date) void globals.openBusinessDate(date);
    if (closest(event, "[data-workday-add-row]")) addRow();
  });
}
