/*
 * Draws the editor's footer: the save status, a note on automatic saving, the phone's field
 * navigation and the action buttons. renderFooter takes the status from footerStatus and the
 * position of the edited field from fieldPlace, which forwardWords turns into the wording of the
 * forward button. The state is read and not changed here, and the buttons carry data marks instead
 * of handlers. The actions and the autosave note depend on the day being editable.
 */
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { planWriteReady } from "../saved-copy";
import { type DayPlanEditorState, editable, mobile, nextMobileRow, rowOf } from "../state";
import { footerStatus } from "../status";
import { personLabel } from "../values";
import { type FieldPlace, fieldPlace } from "./field-order";
import { type LoadedEditor, spokenWhile } from "./parts";

/**
 * Within the order, and at a last field outside a row, the words stay generic. At the last field
 * of a row they announce what leaving it does: move to the next employee if nextMobileRow finds
 * one, or finish.
 */
function forwardWords(
  state: DayPlanEditorState,
  { isLast, isOfRow, key }: FieldPlace,
): [label: string, spoken: string] {
  if (!isLast || !isOfRow) return ["Далее", "Следующее поле"];
  return nextMobileRow(state, key)
    ? ["Сотрудник", "Сохранить и перейти к следующему сотруднику"]
    : ["Завершить", "Сохранить сотрудника"];
}

/** The bar above a phone's keyboard. */
function fieldNavigationHtml(state: DayPlanEditorState): HtmlValue {
  // The phone test comes first so that the fields are not searched and measured on a wide screen.
  // There is also no bar while no field in the order is being edited.
  const place = mobile() && fieldPlace(state);
  if (!place) return false;
  const [label, spoken] = forwardWords(state, place);
  // The last field has nowhere to go unless it belongs to a row; there the button stays enabled,
  // because it saves the employee and may open the next.
  const forward = { "data-dp-field-next": true, "aria-label": spoken, disabled: place.isLast && !place.isOfRow };
  return html`<div class="dp-field-nav" role="group" aria-label="Ввод плана" data-dp-field-nav>
    <span class="note">${place.field.getAttribute("aria-label") || `Поле ${place.index + 1} из ${place.fields.length}`}</span>
    ${buttonHtml({ label: "Назад", marks: { "data-dp-field-prev": true, "aria-label": "Предыдущее поле", disabled: place.index === 0 } })}
    ${buttonHtml({ label, kind: "main", marks: forward })}
    ${buttonHtml({ label: "Готово", marks: { "data-dp-field-done": true, "aria-label": "Завершить ввод" } })}
  </div>`;
}

function rowStepHtml(state: DayPlanEditorState): HtmlValue {
  const row = rowOf(state, state.mobileRow);
  // A replaced row offers no step onward, the same as when no row is open.
  if (!row || row.outcome === "replaced") return false;
  const next = nextMobileRow(state, row.id);
  return next
    ? html`<button class="dp-row-step btn btn-main" type="button" data-dp-next-row="${next.id}"><span>Далее: ${typed(personLabel(next))}</span>${icon("arrow-down")}</button>`
    : html`<button class="dp-row-step btn btn-main" type="button" data-dp-finish-row>${icon("check")}Готово</button>`;
}

/**
 * Disabled during a running save, which would otherwise be started twice, and while planWriteReady
 * refuses the plan.
 */
function retryHtml({ plan, running }: LoadedEditor): Html {
  const marks = {
    "data-key": "retry",
    "data-dp-save": true,
    "data-requires-write": true,
    disabled: Boolean(running) || !planWriteReady(plan),
  };
  return buttonHtml({ label: running ? "Сохраняю…" : "Повторить сохранение", marks });
}

export function renderFooter(state: LoadedEditor): Html {
  const status = footerStatus(state);
  // States other than saved and error share the clock.
  const mark = status.state === "saved" ? icon("check") : status.state === "error" ? icon("cloud-off") : icon("clock");
  const add = buttonHtml({ label: "Сотрудник", icon: "user-plus", kind: "main", marks: { "data-dp-focus-add": true } });
  // An error is announced politely whatever spokenWhile would say. Retry appears for a failure
  // that is tied to no input and has no conflict open, since those two need a correction or a
  // decision before sending again.
  return html`<span class="dp-status" data-dp-status data-state="${status.state}" role="status" aria-live="${status.state === "error" ? "polite" : spokenWhile(state)}">${mark}<span>${status.text}</span></span>
    ${editable(state) && html`<span class="dp-autosave note">Изменения сохраняются автоматически</span>`}
    ${fieldNavigationHtml(state)}
    ${editable(state) && html`<div class="dp-footer-actions">${state.failure && !state.failure.inputName && !state.conflict && retryHtml(state)}${rowStepHtml(state)}${add}</div>`}`;
}
