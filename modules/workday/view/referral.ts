/*
 * Builds the part of a shift card that records who brought the employee in. It appears for the
 * first-day level alone, as a checkbox, and the list of colleagues follows once that box is
 * ticked.
 */
import type { EmployeeRosterEntry } from "../../../contracts/directory";
import type { Html } from "../../../contracts/html";
import type { WorkdayRow } from "../../../contracts/workday";
import { html } from "../../../lib/dom/html";
import { byName } from "../../../lib/domain/people";
import { FIRST_DAY_LEVEL } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { state } from "../page";

function candidatesFor(ownId: string): EmployeeRosterEntry[] {
  const firstById = new Map<string, EmployeeRosterEntry>();
  for (const employee of state.empDir) {
    // Nobody can refer themselves, and fired employees are left out. When the directory repeats an
    // id, its first entry wins, so a person is offered once.
    const eligible = employee.id && employee.id !== ownId && employee.status !== "fired";
    if (eligible && !firstById.has(employee.id)) firstById.set(employee.id, employee);
  }
  return byName([...firstById.values()], ({ full_name }) => full_name);
}

/** A referrer who has left since stays visible, but cannot be chosen again. */
function referrerOptionsHtml(row: WorkdayRow): Html {
  const ownId = row.employee_id.trim();
  const chosen = row.referrer_employee_id.trim();
  const candidates = candidatesFor(ownId);
  // A row that names its own employee as referrer does not count as gone. No option is then
  // selected, and the browser falls back to the prompt.
  const gone = chosen !== "" && chosen !== ownId && !candidates.some(({ id }) => id === chosen);
  // The name saved in the row comes first, then the directory, then a general label. It is a
  // function so that the lookup runs just for a referrer who is gone.
  const goneName = () =>
    row.referrer_name.trim() || globals.findEmployeeById(chosen)?.full_name.trim() || "Недоступный сотрудник";
  return html`<option value="" data-key="">Выберите сотрудника…</option>${
    gone && html`<option value="${chosen}" data-key="gone" selected disabled>${goneName()} · недоступен</option>`
  }${candidates.map(
    ({ id, full_name }) =>
      html`<option value="${id}" data-key="${id}" data-i18n-skip ${id === chosen && "selected"}>${full_name.trim() || "Без имени"}</option>`,
  )}`;
}

/** Only a first-day shift can earn its referrer a bonus. */
export function referralHtml(row: WorkdayRow): Html {
  // Hides the controls without touching what the row has saved.
  if (row.status !== FIRST_DAY_LEVEL) return html``;
  return html`<div class="workday-referral wide">
    <label class="choice">
      <input class="check" type="checkbox" data-field="referral_enabled" ${row.referral_enabled && "checked"}>
      <span>Привёл сотрудник</span>
    </label>
    ${
      row.referral_enabled &&
      html`<select class="input" data-field="referrer_employee_id" aria-label="Кто привёл сотрудника">${referrerOptionsHtml(row)}</select>`
    }
  </div>`;
}
