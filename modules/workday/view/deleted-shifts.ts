/*
 * Draws the shifts that were removed from the day. The records in `state.deletedShifts` are
 * untyped, so their values are turned into text or numbers before they reach the markup, and
 * missing names, reasons and authors get a fallback wording. The finished cards are patched into
 * the page together, and an empty list yields no cards.
 */
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { parseTimestamp } from "../../../lib/domain/dates";
import { levelOfCode } from "../../../lib/domain/levels";
import { globals } from "../../../lib/globals";
import { once } from "../../../lib/once";
import { asNumber, asText } from "../../../lib/parse";
import { elements, state } from "../page";

/**
 * The formatter is built on first use and then reused for every card. It names no time zone, so
 * the moment shows by the device's clock.
 */
const dayAndTime = once(
  () =>
    new Intl.DateTimeFormat("ru-RU", {
      day: "2-digit",
      month: "2-digit",
      hour: "2-digit",
      minute: "2-digit",
    }),
);

function joined(separator: string, ...parts: unknown[]): string {
  // Empty parts go before joining, so no separator dangles: a start of 10:00 with an empty end
  // gives "10:00", not "10:00–".
  return parts.map(asText).filter(Boolean).join(separator);
}

function typedOr(value: unknown, otherwise: string): Html {
  const text = asText(value);
  return text ? typed(text) : html`<span>${otherwise}</span>`;
}

function deletedShiftHtml(shift: Record<string, unknown>): Html {
  const stamp = asText(shift.deleted_at).trim();
  const moment = parseTimestamp(stamp);
  // A stamp that cannot be parsed is shown as it came; an empty one also drops the dot before it.
  const when = moment ? dayAndTime().format(moment) : stamp;
  const meta = joined(
    " · ",
    shift.location_name,
    joined("–", shift.start_time, shift.end_time),
    levelOfCode(asText(shift.level_code)),
  );
  return html`<article class="deleted-shift" data-deleted-shift-id="${asText(shift.id)}" data-record data-key="${asText(shift.id)}">
    <span class="chip tone-bad">${icon("trash-2")}Удалён</span>
    <div>
      <b>${typedOr(shift.employee_name, "Без имени")}</b>
      ${meta && html`<small data-i18n-skip>${meta}</small>`}
    </div>
    <div class="deleted-shift-why">
      ${typedOr(shift.deletion_reason, "Причина не указана")}
      <small>${typedOr(shift.deleted_by, "Система")}${when && html` · <span>${when}</span>`}</small>
    </div>
    <s class="amount">${globals.formatMoney(asNumber(shift.revenue))}</s>
  </article>`;
}

export function paintDeletedShifts(): void {
  patch(elements.workdayDeleted, html`${state.deletedShifts.map(deletedShiftHtml)}`);
}
