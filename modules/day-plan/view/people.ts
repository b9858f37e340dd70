// The two panels in which a person is picked: one more for the roster, or one in another's place.
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { additionKey, type DayPlanEditorState, type DayPlanReplacement, editable, rowOf } from "../state";
import { currencySign, historyLabel, personLabel } from "../values";
import { crossHtml, inLowerCase, inputHtml, type LoadedEditor, labelledHtml, withUnit } from "./parts";
import { peopleOffRoster } from "./row-values";

/**
 * The cut comes after the filter, so somebody past the eighth match is reached by typing more of
 * the name.
 */
const MOST_OFFERED = 8;

/**
 * Matches any part of the name, without regard to case. An empty query fits everybody: with 20
 * people off the roster, the first 8 are offered in the order peopleOffRoster gives them. The
 * query is compared as it comes, so trimming is up to the caller.
 */
function offeredPeople(state: DayPlanEditorState, query: string) {
  const fitting = peopleOffRoster(state).filter(({ name }) => inLowerCase(name).includes(inLowerCase(query)));
  return fitting.slice(0, MOST_OFFERED);
}

/**
 * The order of the checks matters: a directory that has not arrived counts as loading, so the
 * claim that everyone is already in the roster is made only from a list that exists. A search of
 * spaces alone counts as no search.
 */
function whyNobody({ directory, directoryLoading, search }: DayPlanEditorState): string {
  if (directoryLoading || !directory) return "Загружаю сотрудников…";
  return search.trim() ? "Никого не найдено. Проверьте имя." : "Все доступные сотрудники уже в составе";
}

export function peopleResultsHtml(state: DayPlanEditorState): HtmlValue {
  const payload = state.pending?.body.payload;
  // Payloads differ by command, so the key is tested before it is read; a command without an
  // employeeId marks nobody as being added.
  const beingAdded = payload && "employeeId" in payload ? payload.employeeId : "";
  const buttons = offeredPeople(state, state.search.trim()).map(({ id, name }) => {
    // A person counts as being added while their command is pending and also while a draft is held
    // under their addition key. Testing only one of the two would enable the button again in the
    // other state, and the same person could be pressed twice.
    const isAdding = id === beingAdded || state.drafts.has(additionKey(id));
    return html`<button class="dp-choice" type="button" data-key="${id}" data-dp-add="${id}"${marksHtml({ disabled: isAdding, "aria-busy": isAdding && "true" })}>
      ${icon("user-plus")}<b>${typed(name)}</b><small>${isAdding ? "Добавляю…" : "Добавить"}</small>
    </button>`;
  });
  if (buttons.length) return buttons;
  // After a failed read the list is unknown, not used up: the error under it says so.
  return !state.directoryError && html`<p class="note">${whyNobody(state)}</p>`;
}

export function addPanelHtml(state: LoadedEditor): HtmlValue {
  if (!state.addOpen || !editable(state)) return false;
  const marks = { enterkeyhint: "search", placeholder: "Имя сотрудника", "aria-label": "Найти сотрудника для плана" };
  const retry = buttonHtml({ label: "Повторить", isSmall: true, marks: { "data-dp-directory": true } });
  // The people slot is left empty here. syncStatus fills it with peopleResultsHtml, so the results
  // follow the search even while the focused search field keeps the frame from being redrawn. The
  // directory error belongs to the frame and sits outside that slot.
  return html`<div class="dp-add dp-overview">
    <div class="dp-add-search">
      ${inputHtml("employeeSearch", state.search, marks)}${crossHtml("Закрыть добавление сотрудника", { "data-dp-close-add": true })}
    </div>
    <div class="dp-choices" data-dp-slot="people" aria-live="polite"></div>
    ${state.directoryError && html`<div class="toolbar" role="alert"><p class="field-error">${state.directoryError}</p>${retry}</div>`}
  </div>`;
}

/**
 * The chosen person is marked only while among those offered. A narrower query can drop their
 * button from the list, but replacement.employeeId is not touched here, so the choice itself
 * stays.
 */
export function replacementPeopleHtml(state: DayPlanEditorState): HtmlValue {
  const buttons = offeredPeople(state, state.replacement?.query ?? "").map(({ id, name }) => {
    const isChosen = id === state.replacement?.employeeId;
    return html`<button class="dp-choice" type="button" data-key="${id}" data-dp-replacement-person="${id}" aria-pressed="${String(isChosen)}"><span>${typed(name)}${isChosen && " · выбран"}</span></button>`;
  });
  return buttons.length ? buttons : html`<p class="note">Нет подходящих сотрудников в списке</p>`;
}

/** What the server said of the chosen person. */
export function replacementVerdictHtml({ replacement }: DayPlanEditorState): HtmlValue {
  if (!replacement) return false;
  const { loading, error, preview } = replacement;
  // The three parts are tested separately, so nothing here makes them exclude one another: an
  // error or the loading line can stand together with a preview if the state holds both.
  return [
    loading && html`<p class="note" role="status">Проверяю замену и историю…</p>`,
    error && html`<p class="field-error" role="alert">${error}</p>`,
    preview &&
      html`<p class="dp-preview">${typed(preview.person.name)} · ${preview.plannedStartLocal || "—"}–${preview.plannedEndLocal || "—"} · ${preview.locationName ? typed(preview.locationName) : "Без точки"}</p>`,
  ];
}

export function replacementConfirmHtml({ replacement, pending, running }: DayPlanEditorState): Html {
  // Confirming needs a preview that is not being reloaded, and no other command pending or
  // running. With no replacement at all the first test already disables the button, which is why
  // replacement.loading can be read without a check. This slot is in SLOTS, not MOVING_SLOTS, so
  // the button's state is refreshed even during a press.
  const disabled = !replacement?.preview || replacement.loading || Boolean(pending || running);
  return buttonHtml({
    label: "Подтвердить замену",
    kind: "main",
    marks: { "data-dp-replace-confirm": true, disabled },
  });
}

function amountHtml({ plan }: LoadedEditor, { amount, preview }: DayPlanReplacement): Html {
  const field = inputHtml("replacementAmount", amount, { inputmode: "decimal", placeholder: "Укажите сумму" });
  // The hint becomes a button only when there is an average to use. The comparison is with null,
  // so an average of 0 is still offered, while a missing preview or hint leads to the note about
  // manual entry.
  const hint = preview?.historicalHint;
  return html`<div class="field">
    ${labelledHtml("Личный план нового сотрудника", withUnit(field, currencySign(plan)))}
    ${
      !hint || hint.averageMinor === null
        ? html`<span class="note">Без истории сумму укажите вручную.</span>`
        : html`<button class="dp-link" type="button" data-dp-replacement-hint>${historyLabel(hint, plan)} · использовать</button>`
    }
  </div>`;
}

export function replacementHtml(state: LoadedEditor): HtmlValue {
  const { replacement } = state;
  if (!replacement) return false;
  const reason = inputHtml("replacementReason", replacement.reason, {
    maxlength: 500,
    placeholder: "Например, не сможет выйти",
  });
  // The people, the verdict and the confirm button are slots that syncStatus fills under the same
  // names, so they keep up while a focused field holds the frame still. Renaming a slot here
  // without its entry in render.ts would leave it empty.
  return html`<section class="dp-replacement card" aria-label="Замена сотрудника">
    <header class="dialog-head">
      <div><h3>Заменить: ${personLabel(rowOf(state, replacement.rowId))}</h3><p class="note">Время и точка сохранятся. Старый выход останется в истории плана.</p></div>
      ${crossHtml("Отменить замену", { "data-dp-replace-cancel": true })}
    </header>
    ${labelledHtml("Кто выйдет вместо него", inputHtml("replacementSearch", replacement.query, { placeholder: "Имя сотрудника" }))}
    <div class="dp-choices" data-dp-slot="replacementPeople"></div>
    <div class="dp-slot" data-dp-slot="replacementVerdict"></div>
    <div class="form-row">${amountHtml(state, replacement)}${labelledHtml("Причина замены", reason)}</div>
    <div class="toolbar">
      <div class="dp-slot" data-dp-slot="replacementConfirm"></div>
      <p class="note">Общая цель города не изменится. Подтверждение выхода прежнего сотрудника не переносится.</p>
    </div>
  </section>`;
}
