// A shift of the day: a line to read, which opens into its form. The form's fields are drawn from its draft.

import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { LEVEL_TO_CODE, levelOfCode, STATUS_CODES, statusOptionLabel } from "../../../lib/domain/levels";
import { photoUrlOf } from "../../../lib/domain/people";
import type { ShownForm } from "../../../lib/screen/drafts";
import { chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { levelHtml, personHtml } from "../../../lib/screen/look/person";
import { currencySign } from "../../../lib/screen/money-field";
import { employeeOptionsHtml } from "../../../lib/screen/roster-options";
import { shiftQuestionHtml, takingsQuestion } from "../../../lib/screen/shift-question";
import { type Change, theirsHtml } from "../../../lib/screen/theirs";
import type { Region } from "../context";
import { money, planTone, shiftProgress } from "../format";
import { checksSinceTyped, checkTexts } from "./checks-meanwhile";
import { type ShiftTexts, shiftTexts, WITHOUT_CARD } from "./shift-fields";
import type { ListedShift } from "./shift-list";

/**
 * The two flags stay apart although either one locks the form: a closed day also shows its lock,
 * and a question about the takings vanishes on a closed day but not for want of the right to
 * write.
 */
interface DayRights {
  currencyCode: string;
  isClosed: boolean;
  canWrite: boolean;
}

/**
 * Tuples of what is saved and what is read. The label may be markup, as for a trainee without a
 * card.
 */
type Option = readonly [value: string, label: HtmlValue];

/**
 * A stored code that is not among the known ones is added at the end. Without it no option would
 * be selected, the browser would show the first, and a save could change the level unasked.
 */
function levelOptions(stored: string): Option[] {
  const levels = STATUS_CODES.map((letter): Option => [LEVEL_TO_CODE[letter] ?? letter, statusOptionLabel(letter)]);
  return levels.some(([code]) => code === stored) ? levels : [...levels, [stored, levelOfCode(stored)]];
}

/** Whoever is named now stays in the list, also without a card or after leaving the city. */
function traineeOptions({ staff }: Region, { city, shift }: ListedShift): Option[] {
  const { trainee_employee_id: id, trainee_name: name } = shift;
  const people = staff.of(city);
  // Compared by id, so a namesake in the city doesn't stand in for the trainee who is stored.
  const isListed = people.some((each) => each.id === id);
  // Three cases: an id on the roster adds nothing, as it is listed below; an id off the roster
  // gets its own entry with the stored name; a name without an id goes under WITHOUT_CARD, so that
  // it can stay selected. While the roster is still empty, the second case keeps the trainee in
  // the list.
  const historical: Option[] = id
    ? isListed
      ? []
      : [[id, name]]
    : name
      ? [[WITHOUT_CARD, html`${typed(name)} · без карточки`]]
      : [];
  const listed = people.map(
    (each): Option => [each.id, each.telegram ? `${each.full_name} · ${each.telegram}` : each.full_name],
  );
  // The empty value comes first and means nobody, so a trainee can also be taken off.
  return [["", "Не назначен"], ...historical, ...listed];
}

interface FieldOptions {
  type?: "time";
  placeholder?: string;
  isAmount?: boolean;
  isRequired?: boolean;
  options?: readonly Option[];
  isBusy?: boolean;
  /** The id of its suggestions. */
  list?: string;
  /** Stands under the field, which is marked. */
  trouble?: Html | false;
  /** Who has changed what is stored; a colleague unless said otherwise. */
  change?: Change;
}

/** With what a colleague has stored meanwhile, so that neither of the two values is lost. */
function fieldHtml(form: ShownForm, isLocked: boolean, name: keyof ShiftTexts, label: string, more: FieldOptions = {}) {
  // Draws one field, as a list when options are given and as an input otherwise. The value comes
  // from the draft and not from the shift, so typed text survives a repaint.
  const { type, placeholder, isAmount, isRequired, options, isBusy, list, trouble, change } = more;
  const value = form.values[name] ?? "";
  // These marks are shared by both kinds of control. The name is also the draft's key for the
  // field, so the two can't drift apart.
  const marks = marksHtml({ name, disabled: isLocked, "aria-busy": isBusy && "true" });
  const control = options
    ? html`<select class="input"${marks}>${options.map(([each, text]) => html`<option value="${each}"${each === value && html` selected`}>${text}</option>`)}</select>`
    : html`<input class="input"${marks}${marksHtml({ type, list, "aria-invalid": trouble && "true", placeholder, inputmode: isAmount && "decimal", required: isRequired && !isLocked })} autocomplete="off" value="${value}">`;
  // Undefined means that there is nothing to show. An empty text is a value like others: a
  // colleague may have cleared the field, and the line with its button still appears.
  const theirs = form.theirs[name];
  // In a list, the colleague's stored code is turned into the label people know; a value without
  // an option is shown as it is.
  const theirText = options?.find(([each]) => each === theirs)?.[1] ?? theirs;
  return html`<div class="field" data-key="${name}"><label class="field"><span class="field-label">${label}</span>${control}</label>${trouble}${
    theirs !== undefined &&
    html`<p class="field-theirs">${theirsHtml(theirText && html`<span data-i18n-skip>${theirText}</span>`, change, { "data-reg-take": name })}</p>`
  }</div>`;
}

/**
 * The button has the same mark as the one that takes a colleague's value, so the reg-take action
 * in index.ts serves both: it releases the draft's text for employee_name.
 */
const NOBODY_HTML = html`<p class="field-theirs"><span class="field-error">Такого сотрудника нет в списке города.</span>
  <button class="btn btn-quiet btn-sm" type="button" data-reg-take="employee_name">Вернуть имя</button></p>`;

/**
 * The opened shift's form. On a closed day or without the right to write its fields are still
 * there to read, but disabled and without the buttons to save and delete.
 */
function formHtml(region: Region, listed: ListedShift, form: ShownForm, rights: DayRights): Html {
  const { key, city, shift } = listed;
  const { currencyCode, isClosed, canWrite } = rights;
  const isLocked = isClosed || !canWrite;
  const sign = currencySign(currencyCode);
  const field = (name: keyof ShiftTexts, label: string, more?: FieldOptions) =>
    fieldHtml(form, isLocked, name, label, more);
  // Just the look of the save button depends on this; it can be pressed without changes, too.
  const isUnsaved = shift._new || form.typed.length > 0;
  // Goes to the takings alone. When checks explain the new sum, the field's message is given as
  // unseen checks and not as a colleague's edit.
  const change = checksSinceTyped(region, listed) && { isUnseen: true };
  // With novalidate the browser doesn't stop a submit over an empty required name, so that check
  // is left to the code that saves. The datalist's id is built from the key, because several forms
  // can be open at once and each suggests its own city's people.
  return html`<form class="region-shift-form"${rowName(shift.employee_name || "Новый выход")} data-draft="${key}" data-city="${city}" data-reg-shift-form data-requires-write="shown" novalidate>
    <div class="region-shift-fields">
      ${field("employee_name", "Сотрудник", { placeholder: "ФИО, @ник, телефон", isRequired: true, list: `staff-${key}`, trouble: region.people.namesNobody(key) && NOBODY_HTML })}
      <datalist id="staff-${key}">${employeeOptionsHtml(region.staff.of(city))}</datalist>
      ${field("level_code", "Уровень", { options: levelOptions(form.values.level_code ?? "") })}
      ${field("location_name", "Точка", { placeholder: "Точка" })}
      ${field("camera", "Камера", { placeholder: "Камера" })}
      ${field("start_time", "Начало", { type: "time" })}
      ${field("end_time", "Конец", { type: "time" })}
      ${field("plan", `План, ${sign}`, { isAmount: true })}
      ${field("revenue", `Сбор, ${sign}`, { isAmount: true, placeholder: "0", change })}
      ${field("bonus", `Бонус, ${sign}`, { isAmount: true, placeholder: "0" })}
      ${field("trainee_employee_id", "Стажёр", { options: traineeOptions(region, listed), isBusy: region.staff.isLoading(city) })}
      ${field("phone", "Телефон", { placeholder: "Телефон" })}
      ${field("telegram", "Telegram", { placeholder: "@username" })}
      ${field("obzvon", `Обзвон, ${sign}`, { isAmount: true, placeholder: "0" })}
    </div>
    <footer>
      <p class="note" role="status" data-save-state></p>
      ${isClosed && html`<span class="note">${icon("lock")}Закрыт</span>`}
      ${
        !isLocked &&
        html`${iconButtonHtml({ label: "Удалить выход", icon: "trash-2", kind: "quiet", marks: { "data-reg-shift-delete": key, "data-requires-write": true } })}
        <button class="${classes("btn", isUnsaved && "btn-main")}" type="submit">Сохранить</button>`
      }
    </footer>
  </form>`;
}

/** As the shift's card asks it in the workday. */
function questionHtml({ shift, isGone }: ListedShift, { currencyCode, isClosed, canWrite }: DayRights): Html | false {
  // Stands outside the form, so a folded shift asks its question too. Closed days and deleted
  // shifts don't ask; a reader who may not write still sees it, as canWrite is passed on and
  // doesn't hide it.
  const { revenue, check_total: checkTotal, checks_in_question: checks } = shift;
  const question = takingsQuestion({ revenue, checkTotal, checks }, (amount) => money(amount, currencyCode));
  if (!question || isClosed || isGone) return false;
  return shiftQuestionHtml(question, shift.employee_name || "Выход", canWrite);
}

/**
 * Joins the line and, when open, the form. The place is the number within the drawn list, so it
 * can change between paints; the key is what identifies the shift.
 */
export function shiftEditorHtml(region: Region, listed: ListedShift, place: number, rights: DayRights): Html {
  const { key, shift, isGone } = listed;
  // The checks have no field in the form, yet they go into the draft's values: checksSinceTyped
  // later compares them with the current shift. Left out here, it would have nothing to count
  // from.
  const values = { ...shiftTexts(shift), ...checkTexts(shift) };
  // A new shift has no stored revision, so it gives an empty one. The draft is read for a folded
  // shift as well, since the line shows whether text is unsaved.
  const form = region.drafts.shown(key, { revision: shift._new ? "" : shift.revision, values });
  // A new shift is open whatever openShifts says, and it gets neither a toggle mark nor an arrow,
  // so it can't be folded before it is saved.
  const isOpen = shift._new || region.openShifts.has(key);
  const { plan, revenue, percent } = shiftProgress(shift, rights.currencyCode);
  // Used twice, on the head and on the arrow, so a click on either means the same shift. For a new
  // one the value is false instead of a key.
  const toggle = { "data-reg-shift-toggle": !shift._new && key };
  const mayEdit = rights.canWrite && !rights.isClosed;
  // The label promises editing just where the form would be unlocked; otherwise it offers details.
  const label = isOpen ? "Свернуть" : mayEdit ? "Редактировать выход" : "Подробнее";
  return html`<li class="${classes("region-editor", isOpen && "is-open")}" data-key="${key}">
    <div class="region-editor-head"${rowName(`${shift.employee_name || "Новый выход"} №${place}`)}${marksHtml(toggle)}>
      <span class="region-place">${place}</span>
      ${personHtml({
        name: shift.employee_name || "Новый выход",
        photo: photoUrlOf(shift.employee_id),
        badge: levelHtml(levelOfCode(shift.level_code)),
        note: shift.location_name ? typed(shift.location_name) : "Точка не указана",
      })}
      <span class="note">${isGone ? chipHtml("Удалён", "bad") : form.typed.length > 0 && !isOpen && chipHtml("Не сохранено", "local")}</span>
      <span class="note region-hours">${[shift.start_time, shift.end_time].filter(Boolean).join(" → ") || "Время"}</span>
      <span class="region-shift-plan">${meterHtml({ value: revenue, of: plan, tone: planTone(percent), size: "thin" })}<small>${percent}%</small></span>
      <b class="amount" data-live>${money(revenue, rights.currencyCode)}</b>
      ${
        !shift._new &&
        iconButtonHtml({
          label,
          icon: isOpen ? "chevron-up" : "chevron-down",
          kind: "quiet",
          isSmall: true,
          marks: { ...toggle, "aria-expanded": String(isOpen) },
        })
      }
    </div>
    ${questionHtml(listed, rights)}
    ${isOpen && formHtml(region, listed, form, rights)}
  </li>`;
}
