/*
 * Builds the markup of the reminder list from records alone, keeping no state and touching no page
 * element. remindersHtml asks the caller's isChangeable about each item and passes the answer to
 * the row, which joins schedule, repeats left and next time. The buttons carry the reminder's id
 * in data attributes, which tie a click to its reminder.
 */
import type { Html } from "../../contracts/html";
import type { ReminderRecord } from "../../contracts/reminders";
import { html } from "../../lib/dom/html";
import { classes, type Marks } from "../../lib/dom/marks";
import { rowName } from "../../lib/dom/row-name";
import { scheduleOf } from "../../lib/domain/reminder-words";
import { iconButtonHtml } from "../../lib/screen/look/controls";

function scheduleHtml(item: ReminderRecord): Html {
  const { often, day, time } = scheduleOf(item);
  // The day is nested inside the time, so without a time neither is shown.
  return html`<span>${often}</span>${time && html` · ${day && html`<span>${day}</span> `}${time}`}`;
}

function nextHtml({ enabled, nextLocal }: ReminderRecord): Html | false {
  // Being switched off comes first: a nextLocal that is still set is not shown then.
  if (!enabled) return html` · <span>выключено</span>`;
  return nextLocal !== "" && html` · <span>след. ${nextLocal}</span>`;
}

const iconOnly = (icon: string, label: string, marks: Marks) => iconButtonHtml({ icon, label, kind: "quiet", marks });

function rowHtml(item: ReminderRecord, mayEdit: boolean): Html {
  const { id, text, countLeft, enabled } = item;
  const edit = { "data-rem-edit": id, "data-requires-write": true, "aria-label": "Изменить напоминание" };
  // `data-rem-on` holds the state that a press asks for, not the present one: an enabled row
  // carries "0".
  const toggle = { "data-rem-toggle": id, "data-rem-on": enabled ? "0" : "1" };
  return html`<article class="${classes("rem-row", !enabled && "is-off")}" data-key="${id}" data-reminder-id="${id}"${rowName(text)}>
    <div class="rem-text">
      <b data-i18n-skip>${text}</b>
      <span class="note">${scheduleHtml(item)}${countLeft !== null && html` · <span>осталось ${countLeft}</span>`}${nextHtml(item)}</span>
    </div>
    ${mayEdit && iconOnly("pencil", "Изменить", edit)}
    ${enabled ? iconOnly("bell-off", "Выключить", toggle) : iconOnly("bell", "Включить", toggle)}
    ${iconOnly("trash-2", "Удалить", { "data-rem-del": id })}
  </article>`;
}

/** Only a reminder whose state is known can be changed: the change names what it replaces. */
export function remindersHtml(items: readonly ReminderRecord[], isChangeable: (item: ReminderRecord) => boolean): Html {
  if (!items.length) return html`<p class="rem-empty">Напоминаний пока нет — создай первое выше.</p>`;
  return html`${items.map((item) => rowHtml(item, isChangeable(item)))}`;
}
