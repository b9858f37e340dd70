// What only some rows have: the link to an employee's card, a first day's mentor and training.
import type { DayPlanRosterRow } from "../../../contracts/day-plan";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { integer, personLabel } from "../values";
import { isFirstDayRow } from "./city-values";
import { invalidMark, type LoadedEditor, labelledHtml } from "./parts";
import { isUnlinkedRow, peopleOffRoster, shownValues } from "./row-values";

/**
 * An empty value stands for nothing chosen; both lists below begin with such an entry.
 */
type Choice = readonly [value: string, label: string];

/**
 * `name` is also the key for the field's invalid mark. `chosen` has to equal one of the values in
 * `choices`, or no option is marked as selected and the browser shows the first.
 */
interface Select {
  name: string;
  spoken: string;
  choices: readonly Choice[];
  chosen: string;
  disabled: boolean;
}

function selectHtml(row: DayPlanRosterRow, state: LoadedEditor, { name, spoken, choices, chosen, disabled }: Select) {
  const options = choices.map(
    ([value, label]) =>
      html`<option value="${value}" data-key="${value}"${marksHtml({ selected: value === chosen })}>${label}</option>`,
  );
  return html`<select class="input" name="${name}" aria-label="${spoken}"${marksHtml({ disabled, ...invalidMark(state, row.id, name) })}>${options}</select>`;
}

/**
 * The people offered are those whom no row of the stored plan names. A draft does not count as
 * naming, so the person just chosen stays in the list and remains selected. Until the directory is
 * there, only the empty choice is offered.
 */
function linkHtml(row: DayPlanRosterRow, state: LoadedEditor, disabled: boolean): Html {
  const select = selectHtml(row, state, {
    name: "employeeId",
    spoken: `${personLabel(row)}: связать с сотрудником`,
    choices: [["", "Выберите сотрудника"], ...peopleOffRoster(state).map(({ id, name }): Choice => [id, name])],
    chosen: shownValues(state, row).employeeId,
    disabled,
  });
  const note = html`<span class="note">Выберите точного человека. Совпадение имени не связывает карточки автоматически.</span>`;
  return labelledHtml("Связать с карточкой сотрудника", [select, note], "dp-link-card");
}

function mentorHtml(row: DayPlanRosterRow, state: LoadedEditor, disabled: boolean): Html {
  const chosen = shownValues(state, row).mentorId;
  // A newcomer is never offered as their own mentor, and a plan without mentor options gives an
  // empty list.
  const mentors = (state.plan.mentorOptions ?? [])
    .filter(({ employeeId }) => employeeId !== row.person.employeeId)
    .map(({ employeeId, name, levelLabel }): Choice => [employeeId, levelLabel ? `${name} · ${levelLabel}` : name]);
  // With "12" chosen and only "10" and "11" on offer, this is true: "12" is appended as an extra
  // option and the warning appears. Without that option the select would fall back to its first
  // entry, as if no mentor had been set.
  const hasLeft = chosen !== "" && !mentors.some(([id]) => id === chosen);
  const choices: Choice[] = [
    ["", mentors.length ? "Выберите из выходящих" : "Пока нет наставников в составе"],
    ...mentors,
  ];
  if (hasLeft) choices.push([chosen, `${row.mentor?.name || "Прежний наставник"} · не выходит`]);
  const spoken = `${personLabel(row)}: наставник`;
  const select = selectHtml(row, state, { name: "mentorEmployeeId", spoken, choices, chosen, disabled });
  const warning = hasLeft && html`<span class="note tone-warn">Нужен наставник из текущего состава</span>`;
  return labelledHtml("Наставник на первый день", [select, warning], "dp-mentor");
}

/**
 * The counts appear only when the training is marked available; a row without training data gets
 * the fallback sentence instead.
 */
function academyHtml({ academyReadiness: training }: DayPlanRosterRow): Html {
  return html`<div class="dp-academy field">
    <span class="field-label">Академия · к первому выходу</span>
    <b>${training?.label || "Нет связанных данных обучения"}</b>
    ${training?.available && html`<span class="note">Материалы: ${integer(training.lessonsRead)} из ${integer(training.lessonsTotal)} · тесты: ${integer(training.testsPassed)} из ${integer(training.testsTotal)}</span>`}
  </div>`;
}

/**
 * The unfolding link in the person's cell and `rowDetails` both ask this, so the link is not shown
 * for a row that has no block to unfold.
 */
export function hasDetails(row: DayPlanRosterRow): boolean {
  return isFirstDayRow(row) || isUnlinkedRow(row);
}

/**
 * A folded block is hidden but still rendered, so its selects stay in the document. `disabled` is
 * the reverse of the row's `isEnabled`.
 */
export function rowDetails(row: DayPlanRosterRow, state: LoadedEditor, disabled: boolean): HtmlValue {
  if (!hasDetails(row)) return false;
  return html`<div class="dp-details"${marksHtml({ hidden: !state.details.has(row.id) })}>
    ${isUnlinkedRow(row) && linkHtml(row, state, disabled)}
    ${isFirstDayRow(row) && [mentorHtml(row, state, disabled), academyHtml(row)]}
  </div>`;
}
