/*
 * Builds the HTML for one check in a shift's list and for one line of the day's events. checkLine
 * puts the source badge, the deletion note and either the buttons or a standing label into one
 * row, and eventRow wraps the icon and text that describeEvent picks for the kind of event.
 * Nothing is kept between calls: amounts are written by the money function the caller hands in,
 * and an optional part that is false or empty prints nothing.
 */
import type { CheckItem, DayChecksEvent } from "../../../contracts/checks";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { checkSourceMeta } from "../../../lib/domain/checks";
import { serviceBrandHtml } from "../../../lib/screen/service-brand";

type Money = (amount: number) => string;

export interface CheckLook {
  money: Money;
  /**
   * Wins over mayEdit: the checks of a closed day show a label and no buttons, whoever looks.
   */
  dayClosed: boolean;
  /** This person may correct and delete the checks of an open day. */
  mayEdit?: boolean;
}

function sourceBadge(source: string | null | undefined, sourceLabel?: string | null, extraClass = ""): Html {
  const meta = checkSourceMeta(source, sourceLabel);
  const brand = serviceBrandHtml(meta.code);
  const className = `check-source check-source-${meta.code} ${extraClass}`.trim();
  // The brand is an object even when it is empty, so its markup is tested and not the value
  // itself; without a brand the source's own icon stands in.
  return html`<span class="${className}" title="${meta.title}">${brand.markup ? brand : icon(meta.icon)}${meta.label}</span>`;
}

function deletionNote({ voided, deletionReason, deletedBy }: CheckItem): Html | false {
  const reason = deletionReason ? typed(deletionReason) : html`<span>причина не указана</span>`;
  // Gives false for a check that is not voided, and the template leaves that out.
  return (
    voided && html`<small class="check-void-note">Удалён: ${reason}${deletedBy && html` · ${typed(deletedBy)}`}</small>`
  );
}

/** The check's pencil and bin, or why it cannot be changed. */
function actions(item: CheckItem, closedLabel: string | false, mayEdit = false): HtmlValue {
  // The deletion is told first, so a voided check of a closed day reads «Удалён» and not «Закрыт».
  const label = item.voided ? "Удалён" : closedLabel;
  if (label || !mayEdit) return label && html`<span class="check-standing">${label}</span>`;
  // The bracket that ends the first button is moved to the next line so that no white space comes
  // between the two buttons.
  return html`<span class="check-actions"><button class="btn btn-quiet btn-sm btn-icon" type="button"
    data-edit-check-adm="${item.id}" data-amount="${item.amount}" data-employee="${item.employeeName}" title="Изменить чек" aria-label="Изменить чек">${icon("pencil")}</button
    ><button class="btn btn-quiet btn-sm btn-icon check-delete" type="button" data-delete-check-adm="${item.id}"
    data-amount="${item.amount}" data-employee="${item.employeeName}" title="Удалить чек" aria-label="Удалить чек">${icon("trash-2")}</button></span>`;
}

export function checkLine(item: CheckItem, withName: boolean, { money, dayClosed, mayEdit }: CheckLook): Html {
  // The row's name joins whatever is there, as in "9:05 · Анна · 500 ₽"; an empty time or a name
  // that is not wanted leaves no stray dot.
  return html`<div class="workday-check-row${item.voided && " check-is-voided"}${mayEdit && !dayClosed && " has-actions"}" data-key="${item.id}" data-check-row="${item.id}"${rowName([item.time, withName && item.employeeName, money(item.amount)].filter(Boolean).join(" · "))}>
    <span class="bc-time">${item.time}</span>
    ${withName && html`<span class="bc-name" data-i18n-skip>${item.employeeName || "—"}</span>`}
    ${sourceBadge(item.source, item.sourceLabel, "bc-source")}
    <b class="bc-amount" data-check-amount><span class="check-figure">${money(item.amount)}</span></b>
    ${deletionNote(item)}${actions(item, dayClosed && "Закрыт", mayEdit)}
  </div>`;
}

function person(name: string, fallback: string): Html {
  return name ? typed(name) : html`<span>${fallback}</span>`;
}

/** «Ольга · чек удалён: Анна, 500 ₽», for «удалил» would have to know whether it was a man. */
function describeEvent({ kind, actor, employee, amount, prev }: DayChecksEvent, money: Money) {
  switch (kind) {
    case "check_edited": {
      // An edit without an actor is put down to the employee whose check it is.
      const who = person(actor || employee, "Фотограф");
      return {
        icon: "pencil",
        text: html`${who} · <span>чек исправлен:</span> ${money(prev)} → <b>${money(amount)}</b>`,
      };
    }
    case "check_deleted": {
      // A previous amount of 0 counts as none: with prev 0 and amount 500 the line says 500 ₽.
      const what = html`<b>${person(employee, "без сотрудника")}</b>, ${money(prev || amount)}`;
      return { icon: "trash-2", text: html`${person(actor, "Руководитель")} · <span>чек удалён:</span> ${what}` };
    }
    case "shift_deleted": {
      const what = html`<b>${person(employee, "без сотрудника")}</b>, ${money(amount)}`;
      return { icon: "trash-2", text: html`${person(actor, "—")} · <span>выход удалён:</span> ${what}` };
    }
    case "day_reopened":
      return { icon: "lock-open", text: html`${person(actor, "—")} · <span>закрытая смена открыта</span>` };
    // A kind that is not listed here has no words, and eventRow then writes an empty row.
    default:
      return undefined;
  }
}

export function eventRow(event: DayChecksEvent, money: Money): Html {
  const described = describeEvent(event, money);
  if (!described) return html``;
  // The class follows the ending of the kind: check_deleted and shift_deleted are deletions, while
  // check_edited and day_reopened count as edits.
  return html`<div class="day-event ${event.kind.endsWith("_deleted") ? "is-deletion" : "is-edit"}">
    <span class="day-event-time">${event.time}</span>${icon(described.icon)}<span>${described.text}</span>
  </div>`;
}
