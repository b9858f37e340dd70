// One person's row: who, when, where and for how much.
import type { DayPlanRosterRow } from "../../../contracts/day-plan";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, type Marks, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { CODE_TO_LEVEL, statusOptionLabel } from "../../../lib/domain/levels";
import { photoUrlOf } from "../../../lib/domain/people";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { avatarHtml } from "../../../lib/screen/look/person";
import { editable, isAddition, runningDay } from "../state";
import { currencySign, dateText, historyLabel, money, parseMoneyInput, personLabel } from "../values";
import { isFirstDayRow } from "./city-values";
import { durationInfo } from "./hours";
import {
  crossHtml,
  inputHtml,
  invalidMark,
  type LoadedEditor,
  labelledHtml,
  outwardHtml,
  personNameHtml,
  saveLabelHtml,
  textAreaHtml,
  theirsNoteHtml,
  withUnit,
} from "./parts";
import { comboboxMarks, pointListId } from "./point-list";
import { hasDetails, rowDetails } from "./row-details";
import { isAbsent, isUnlinkedRow, otherPoint, replacementAllowed, shownValues } from "./row-values";

/**
 * What the row's parts share, built once per render by `renderRosterRow`. Field values must come
 * from `shown`, which lays drafts over the record; reading them from `row` would make an unsaved
 * edit vanish at the next render.
 */
interface RowView {
  row: DayPlanRosterRow;
  state: LoadedEditor;
  label: string;
  shown: ReturnType<typeof shownValues>;
  isEnabled: boolean;
  isSelected: boolean;
}

/**
 * `name` has to be the field's own name in the row, because the invalid mark is looked up by row
 * id and that name. The label, the lock and the mark travel together so that a field cannot get
 * one without the others.
 */
function fieldMarks({ row, state, isEnabled }: RowView, name: string, spoken: string): Marks {
  return { "aria-label": spoken, disabled: !isEnabled, ...invalidMark(state, row.id, name) };
}

/**
 * Somebody without an employee id has no badge at all. A level code that the table does not know
 * still gets one, with a dash for the letter and the raw code in `data-grade`; an empty code
 * becomes "unknown" there.
 */
function gradeBadge({ person }: DayPlanRosterRow): HtmlValue {
  if (!person.employeeId) return false;
  const letter = CODE_TO_LEVEL[person.levelCode];
  return html`<span class="level" data-level="${letter}" data-grade="${person.levelCode || "unknown"}" title="${statusOptionLabel(letter)}">${letter ?? "—"}</span>`;
}

/** The one line that a phone shows of a row that is not open. */
function toggleHtml({ row, state, label, shown, isSelected }: RowView): Html {
  const spoken = isSelected ? `Свернуть: ${label}` : `Открыть план: ${label}`;
  return html`<button class="dp-row-toggle" type="button" data-dp-select-row="${row.id}" aria-label="${spoken}" aria-expanded="${String(isSelected)}">
    <span>${shown.start || "—"}–${shown.end || "—"} · ${shown.point.trim() ? typed(shown.point) : "Точка не указана"}</span>
    <b class="amount">${money(parseMoneyInput(shown.target), state.plan)}</b>${icon(isSelected ? "chevron-up" : "chevron-down")}
  </button>`;
}

/** Why somebody did not come, so that the day can be closed without taking them out of its plan. */
function outcomesHtml({ row, state, label }: RowView): HtmlValue {
  // From here on the row is neither replaced, started nor finished, and it has no shift, so
  // whatever outcome is left is one that can be taken back.
  if (!isAbsent(row)) return false;
  // `mark` is used twice, as the key and inside the attribute name: "no-show" yields
  // `data-dp-no-show` holding the row's id.
  const link = (mark: string, sign: string, text: string) =>
    html`<button class="dp-link" type="button" data-key="${mark}" data-dp-${mark}="${row.id}" aria-label="${text}: ${label}">${icon(sign)}${text}</button>`;
  if (row.outcome) return link("expect", "rotate-ccw", "Вернуть в план");
  // Nobody can have missed a day that is still ahead, so a later date offers only the call-off.
  // The running day and earlier ones offer both.
  const isAhead = state.plan.businessDate > runningDay(state);
  return [!isAhead && link("no-show", "user-minus", "Не вышел"), link("call-off", "ban", "Отменён")];
}

/**
 * The replace and outcome links need an enabled row that is not an addition. The details link
 * depends only on `hasDetails`, so a reader who may not edit can still unfold them.
 */
function personHtml(view: RowView): Html {
  const { row, state, label, isEnabled } = view;
  // The automatic status wins. Without one, a frozen plan says that the status was not recorded,
  // and an open plan says that the person is expected.
  const status = row.automaticStatus?.label || (state.plan.workflow.frozen ? "Статус не зафиксирован" : "Ожидается");
  const replace = html`<button class="dp-link" type="button" data-key="replace" data-dp-replace="${row.id}" aria-label="Заменить ${label}">${icon("arrow-right-left")}Заменить</button>`;
  const details = html`<button class="dp-link" type="button" data-dp-details="${row.id}" aria-expanded="${String(state.details.has(row.id))}">${isUnlinkedRow(row) ? "Связать карточку" : "Наставник и обучение"}${icon("chevron-down", "fold-mark")}</button>`;
  return html`<div class="dp-person">
    ${avatarHtml({ name: label, photo: photoUrlOf(row.person.employeeId) })}
    <div class="dp-person-name">
      ${personNameHtml(row)}${gradeBadge(row)}${isFirstDayRow(row) && chipHtml("Первый день", "info")}${saveLabelHtml(state, row.id)}
    </div>
    <div class="dp-person-more">
      <span class="dp-row-status" data-status="${row.automaticStatus?.code || "not_started"}" title="По фактическому выходу сотрудника">${status}</span>
      ${isEnabled && !isAddition(row.id) && [replacementAllowed(row) && replace, outcomesHtml(view)]}${hasDetails(row) && details}
    </div>
  </div>`;
}

/**
 * The duration is worked out from the shown values, so it follows unsaved times too. Each `name`
 * serves three lookups: the input itself, its invalid mark and the note about somebody else's
 * value.
 */
function timeHtml(view: RowView): Html {
  const { label, shown } = view;
  const time = (name: string, value: string, spoken: string) =>
    inputHtml(name, value, { inputmode: "numeric", placeholder: "чч:мм", ...fieldMarks(view, name, spoken) });
  const duration = durationInfo(shown.start, shown.end);
  const theirs = (name: string) => theirsNoteHtml(view.state, view.row.id, name);
  return html`<div class="dp-time">
    ${labelledHtml("Начало", [time("plannedStartLocal", shown.start, `${label}: начало`), theirs("plannedStartLocal")])}
    <span class="dp-dash" aria-hidden="true">–</span>
    ${labelledHtml("Окончание", [time("plannedEndLocal", shown.end, `${label}: конец`), theirs("plannedEndLocal")])}
    <small class="${classes("note", duration.missing && "tone-warn")}" data-dp-duration>${duration.label}</small>
  </div>`;
}

function pointHtml(view: RowView): Html {
  const { row, state, label, shown, isEnabled } = view;
  const marks = comboboxMarks(state, row.id);
  // Empty unless the person has started and none of their shift's points matches the shown one. It
  // is compared with the draft, so typing another point is enough to bring the note up before
  // anything is saved.
  const present = otherPoint(state, row, shown.point);
  // The row's own marks are spread last, so where both sets have the same key, the label, lock and
  // invalid mark given here win over those of the combobox.
  const field = inputHtml("locationName", shown.point, {
    maxlength: 120,
    placeholder: "Выберите или напишите точку",
    ...marks.field,
    ...fieldMarks(view, "locationName", `${label}: точка`),
  });
  // The arrow button has tabindex -1, so Tab passes over it. The missing-point warning is always
  // in the markup and merely hidden, and a point of nothing but spaces counts as missing; the note
  // about being at work is left out entirely when it does not apply.
  return html`<div class="dp-point">
    <span class="field-label" aria-hidden="true">Точка</span>
    <div class="dp-combobox input-wrap" data-dp-combobox>
      ${field}
      <button class="btn btn-quiet btn-icon" type="button" tabindex="-1" data-dp-point-toggle="${row.id}" aria-label="Точки города — ${label}"${marksHtml({ ...marks.toggle, disabled: !isEnabled })}>${icon("chevron-down")}</button>
      <div class="dp-point-list" id="${pointListId(row.id)}" role="listbox" tabindex="-1" aria-label="Точки города" data-dp-point-list${marksHtml(marks.list)}></div>
    </div>
    ${theirsNoteHtml(state, row.id, "locationName")}
    <small class="note tone-warn" data-dp-point-warning${marksHtml({ hidden: shown.point.trim() !== "" })}>Точка не указана</small>
    ${
      isEnabled &&
      present &&
      html`<small class="note tone-warn"><span>Уже на работе</span>: ${typed(present)}</small>
        <button class="dp-link" type="button" data-dp-move-shift="${row.actual.workShiftId}">Добавить смену точки${icon("arrow-up-right")}</button>`
    }
    ${isEnabled && state.pointsError && html`<button class="dp-link" type="button" data-dp-directory>Повторить загрузку точек</button>`}
  </div>`;
}

function targetHtml(view: RowView): Html {
  const { row, state, label, shown, isEnabled } = view;
  const sign = currencySign(state.plan);
  const marks = { inputmode: "decimal", placeholder: "Сумма", ...fieldMarks(view, "minimumTarget", `${label}: план`) };
  // The average is checked against null and not for truth, so an average of 0 over 3 exits is
  // still offered, while no average, or 0 exits, offers nothing.
  const hasHistory = row.historicalHint.averageMinor !== null && row.historicalHint.exits > 0;
  const history = historyLabel(row.historicalHint, state.plan);
  return html`<div class="dp-target">
    ${labelledHtml(`План, ${sign}`, withUnit(inputHtml("minimumTarget", shown.target, marks), sign))}
    ${theirsNoteHtml(state, row.id, "minimumTarget")}
    ${hasHistory && html`<button class="dp-link" type="button" data-dp-use-hint="${row.id}" title="${history}. Использовать как ориентир"${marksHtml({ disabled: !isEnabled })}>${history}</button>`}
  </div>`;
}

/**
 * The text area is rendered whether or not the comment is open. Here `isOpen` only sets
 * `aria-expanded`; the row's `data-comment-open` flag carries the same value for the whole row.
 */
function commentHtml(view: RowView, isOpen: boolean): Html {
  const marks = { rows: 1, maxlength: 1000, placeholder: "Добавить комментарий" };
  const field = textAreaHtml("note", view.shown.note, {
    ...marks,
    ...fieldMarks(view, "note", `${view.label}: комментарий`),
  });
  return html`<div class="dp-comment">
    <button class="btn btn-quiet" type="button" data-dp-comment="${view.row.id}" aria-expanded="${String(isOpen)}">${icon("message-square")}Комментарий</button>
    ${labelledHtml("Комментарий", field)}${theirsNoteHtml(view.state, view.row.id, "note")}
  </div>`;
}

/**
 * Call it only for a row whose `sourceState` needs review, as `renderRosterRow` does: the fields
 * are read from `sourceState` without a check. An empty label falls back to a general sentence,
 * and the date is added only when there is one.
 */
function sourceWarningHtml({ row, isEnabled }: RowView): Html {
  const { label, targetDate } = row.sourceState;
  return html`<div class="dp-source" role="status">
    ${icon("calendar-days")}
    <p><span>${label || "Выход изменился в Найме"}${targetDate && ` · ${dateText(targetDate)}`}</span>. <span>Проверьте эту строку.</span></p>
    ${isEnabled && outwardHtml("Открыть Найм", "data-dp-hiring")}
  </div>`;
}

function deletePromptHtml({ row, state, label }: RowView): Html {
  // Only this row's own `delete_row` makes the confirm button busy. Another pending command, even
  // one for the same row, leaves it enabled, and the cancel button is not disabled in either case.
  const isDeleting = state.pending?.id === row.id && state.pending.body.command === "delete_row";
  const confirm = { "data-dp-delete-confirm": row.id, disabled: isDeleting };
  return html`<div class="dp-delete dp-prompt"${rowName("Убрать из плана?", typed(label))}>
    ${icon("user-minus", "tone-bad")}
    <div class="dp-prompt-text"><strong>Убрать из плана?</strong><p>${typed(label)} · ${dateText(state.options.date)}</p></div>
    <div class="dp-prompt-actions">
      ${buttonHtml({ label: "Оставить", marks: { "data-dp-delete-cancel": row.id } })}
      ${buttonHtml({ label: isDeleting ? "Убираю…" : "Убрать", kind: "danger", marks: confirm })}
    </div>
  </div>`;
}

/** The content of the row's form. */
export function renderRosterRow(row: DayPlanRosterRow, state: LoadedEditor): Html {
  // A replaced row stays locked even while the plan is editable: its inputs are disabled, and its
  // removal and replacement are not offered.
  const isEnabled = editable(state) && row.outcome !== "replaced";
  const label = personLabel(row);
  const view = { row, state, label, isEnabled, shown: shownValues(state, row), isSelected: state.mobileRow === row.id };
  // A note with text counts as open even if nobody opened it, so neither a stored nor a drafted
  // comment is marked as closed.
  const isCommentOpen = state.comments.has(row.id) || view.shown.note !== "";
  // While the command for an added row is pending under that row's id, the row has no cross, so it
  // cannot be removed before that command is settled.
  const isOnItsWay = isAddition(row.id) && state.pending?.id === row.id;
  // The automatic status comes first, then the outcome: a row without the former and with the
  // outcome "replaced" gets `data-status="replaced"`. The status span in `personHtml` ignores the
  // outcome, so the two may differ.
  const flags = {
    "data-selected": view.isSelected,
    "data-attention": row.sourceState?.needsReview,
    "data-comment-open": isCommentOpen,
    "data-status": row.automaticStatus?.code || row.outcome || "not_started",
  };
  return html`<div class="dp-row"${marksHtml(flags)}>
    ${toggleHtml(view)}${personHtml(view)}${timeHtml(view)}${pointHtml(view)}${targetHtml(view)}${commentHtml(view, isCommentOpen)}
    <div class="dp-remove">${isEnabled && !isOnItsWay && crossHtml(`Убрать ${label} из плана`, { "data-dp-delete": row.id, "data-requires-write": true })}</div>
    ${row.sourceState?.needsReview && sourceWarningHtml(view)}
    ${rowDetails(row, state, !isEnabled)}
    ${isEnabled && state.deletePrompt === row.id && deletePromptHtml(view)}
  </div>`;
}
