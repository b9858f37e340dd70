/*
 * Turns one shift into a list row for reading: person, level badge and place, then the plan meter,
 * hours, bonus and takings. Missing names and places get a wording of their own.
 */
import type { Html } from "../../../contracts/html";
import type { RegionalShift } from "../../../contracts/regional";
import { html, typed } from "../../../lib/dom/html";
import { levelOfCode } from "../../../lib/domain/levels";
import { photoUrlOf } from "../../../lib/domain/people";
import { meterHtml } from "../../../lib/screen/look/figures";
import { levelHtml, personHtml } from "../../../lib/screen/look/person";
import { money, planTone, shiftHours, shiftProgress } from "../format";

/** One shift to read: who, where, how much of the plan. */
export function shiftLineHtml(shift: RegionalShift, currency: string): Html {
  const { employee_name: name, employee_id: employeeId, location_name: place, level_code: level, bonus } = shift;
  // Meter, percentage and sum take their figures from this one result, so they agree with each
  // other within the row.
  const { plan, revenue, percent } = shiftProgress(shift, currency);
  // The row's key prefers client_key and falls back to the id when that is empty, the same choice
  // by which the shift list builds its keys.
  return html`<li class="region-shift" data-record data-key="${shift.client_key || shift.id}" data-reg-summary-shift="${shift.id}">
    ${personHtml({
      name: name || "Сотрудник не указан",
      photo: photoUrlOf(employeeId),
      size: "sm",
      badge: levelHtml(levelOfCode(level)),
      note: place ? typed(place) : "Точка не указана",
    })}
    <span class="region-shift-plan">${meterHtml({ value: revenue, of: plan, tone: planTone(percent), size: "thin" })}<small>${percent}%</small></span>
    <span class="note">${shiftHours(shift)}</span>
    <span class="note amount">${bonus ? `+${money(bonus, currency)}` : ""}</span>
    <b class="amount" data-live>${money(revenue, currency)}</b>
  </li>`;
}
