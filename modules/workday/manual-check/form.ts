/*
 * Serves the form that enters a check by hand: it finds the elements, picks and lists the shifts
 * that can take a check, and shows hints, errors and a save in progress. No variable here
 * remembers the state: the hint's data-state and the button's data-submitting keep it in the page,
 * and later calls read it there.
 */
import type { WorkdayRow } from "../../../contracts/workday";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { byName } from "../../../lib/domain/people";
import type { WorkdayElements } from "../elements";

export interface CheckForm {
  dialog: HTMLDialogElement;
  form: HTMLFormElement;
  choice: HTMLSelectElement;
  amount: HTMLInputElement;
  submit: HTMLButtonElement;
  hint: HTMLElement;
}

const STANDING_HINTS = {
  empty: "Сначала добавь и сохрани выход сотрудника.",
  ready: "Чек сразу появится в сборе выхода и общей ленте дня.",
  loading: "Сохраняю чек и проверяю запись…",
};

/**
 * All six elements or nothing, so code that holds a CheckForm need not test them again.
 */
export function findCheckForm(elements: Partial<WorkdayElements>): CheckForm | undefined {
  const { workdayManualCheck: dialog, workdayManualCheckForm: form, workdayManualCheckEmployee: choice } = elements;
  const { workdayManualCheckAmount: amount, workdayManualCheckSubmit: submit, workdayManualCheckHint: hint } = elements;
  return dialog && form && choice && amount && submit && hint
    ? { dialog, form, choice, amount, submit, hint }
    : undefined;
}

/** A check raises the takings of a shift that the server knows, for an employee that it knows. By shift id. */
export function eligibleRows(rows: readonly WorkdayRow[]): Map<string, WorkdayRow> {
  const eligible = new Map<string, WorkdayRow>();
  for (const row of rows) {
    // A row that was never saved has a null savedId, which becomes an empty string and is left
    // out. Of two rows with the same id the first one stays.
    const shiftId = String(row.savedId ?? "").trim();
    if (shiftId && row.employee_id.trim() && row.employee.trim() && !eligible.has(shiftId)) eligible.set(shiftId, row);
  }
  return eligible;
}

/** The point and the start tell two shifts of one photographer apart. */
export function offerShifts({ choice }: CheckForm, shifts: ReadonlyMap<string, WorkdayRow>): void {
  const options = byName([...shifts], ([, row]) => row.employee).map(([shiftId, row]) => {
    // Blank parts drop out together with their separator: a shift without a start shows just the
    // name and the point.
    const label = [row.employee, row.location, row.startedAt].map((part) => part.trim()).filter(Boolean);
    return html`<option value="${shiftId}" data-i18n-skip>${label.join(" · ")}</option>`;
  });
  paint(choice, html`<option value="">Выбери сотрудника</option>${options}`);
}

export function showOutcome({ hint }: CheckForm, state: string, text: string): void {
  if (paintText(hint, text)) hint.dataset.state = state;
}

export function showHint(form: CheckForm, state: keyof typeof STANDING_HINTS): void {
  showOutcome(form, state, STANDING_HINTS[state]);
}

/**
 * Tells a result from the standing hints, whose states are empty, ready and loading.
 */
export function showsOutcome({ hint }: CheckForm): boolean {
  return hint.dataset.state === "success" || hint.dataset.state === "error";
}

export function clearInvalidMarks({ choice, amount }: CheckForm): void {
  for (const field of [choice, amount]) field.removeAttribute("aria-invalid");
}

export function refuseField(form: CheckForm, field: HTMLElement, text: string): void {
  field.setAttribute("aria-invalid", "true");
  showOutcome(form, "error", text);
  field.focus();
}

/** Writes only what differs: this runs at every repaint of the day. */
export function showAvailability({ dialog, choice, amount, submit }: CheckForm, usable: boolean, busy: boolean): void {
  for (const field of [choice, amount]) field.toggleAttribute("disabled", !usable);
  // What is on its way stays what the form shows.
  amount.toggleAttribute("readonly", busy);
  submit.toggleAttribute("disabled", !usable || busy);
  // The button's data-submitting tells whether the busy marks are set already. With busy true the
  // first call sets them, and the next one finds both sides equal and stops here.
  if (busy === submit.hasAttribute("data-submitting")) return;
  dialog.ariaBusy = String(busy);
  submit.ariaBusy = busy ? "true" : null;
  if (busy) submit.dataset.submitting = "1";
  else delete submit.dataset.submitting;
}
