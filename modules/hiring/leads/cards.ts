// A lead as a row of the board and as a card of the classic list.
import type { LeadRecord, PhoneOrigin } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { dayAndTime, fmtLeadDate } from "../../../lib/domain/dates";
import { safeLeadChatUrl } from "../../../lib/domain/hiring-fields";
import { formatPhone } from "../../../lib/domain/phone";
import { LEAD_SOURCE_MAP, LEAD_STATUSES } from "../../../lib/domain/staff-tables";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { recordCardHtml } from "../../../lib/screen/look/person";
import { contactLinksHtml, outsideLinkHtml, quickContactsHtml, waMessages } from "../contacts/links";
import { candidateRowHtml, nameHtml } from "../recruiting/candidate";
import { attributionDetailHtml } from "../sources/badge";
import { WA_TEMPLATES } from "./messages";
import { leadTone } from "./tones";

/**
 * canDelete only decides whether the button is drawn; the handler in actions.ts makes its own
 * checks before deleting.
 */
interface LeadLook {
  timezone: string;
  canDelete: boolean;
}

/**
 * Compared with the whole source text after trimming, so it must match the stored wording letter
 * for letter.
 */
const NO_SHOW_SOURCE = "собеседование-неявка";
/**
 * The status goes into the button's mark, the rest of each entry straight to buttonHtml. An entry
 * without a kind gets that function's default look.
 */
const STATUS_BUTTONS = [
  { status: "callback", label: "Перезвонить", icon: "phone-call" },
  { status: "no_answer", label: "Не ответил", icon: "phone-missed", kind: "quiet" },
  { status: "refused", label: "Отказ", icon: "user-x", kind: "quiet" },
] as const;

/**
 * handleLeadAction in actions.ts reads the first two marks to learn what was pressed and for which
 * lead; status buttons add data-lead-status to them.
 */
const actionMarks = ({ id }: LeadRecord, action: string) => ({
  "data-lead-action": action,
  "data-lead-id": id,
  "data-requires-write": true,
});

/**
 * Gives false for other sources, which the templates here use for "nothing to show".
 */
function noShowHtml({ source }: LeadRecord) {
  return source.trim() === NO_SHOW_SOURCE && chipHtml("Не пришёл на собес", "warn", "user-x");
}

function callbackHtml({ callbackAt }: LeadRecord) {
  const time = callbackAt && dayAndTime(callbackAt);
  return (
    time && html`<span class="chip tone-warn" title="${`Перезвонить ${time}`}">${icon("phone-call")}${time}</span>`
  );
}

/** How a number became known, where that is no text of a person's. */
const ORIGINS: Readonly<Record<string, string>> = { chat: "переписка" };

/**
 * A number from the lead's own source takes the label stored with the lead; another source is
 * looked up by code, and an unlisted code is shown as it stands. The same goes for the origin:
 * "chat" reads "переписка", an unlisted one stays as received. Each part is cut to 80 characters.
 */
function originHtml({ sourceCode, origin, observedAt, chatUrl }: PhoneOrigin, { attribution }: LeadRecord) {
  const source = sourceCode === attribution.sourceCode ? attribution.sourceLabel : LEAD_SOURCE_MAP[sourceCode];
  const parts = [source || sourceCode, ORIGINS[origin] ?? origin]
    .map((text) => text.trim().slice(0, 80))
    .filter(Boolean);
  // With neither a source nor an origin there is nothing to name, so the whole note is dropped.
  if (!parts.length) return false;
  // The label becomes a link only if safeLeadChatUrl gives back an address; otherwise the same
  // text stands alone.
  const [label, href] = [typed(parts.join(" · ")), safeLeadChatUrl(chatUrl)];
  // The moment of observation appears in the tooltip only, cut to 40 characters.
  const title = [...parts, observedAt.slice(0, 40)].filter(Boolean).join(" · ");
  return html`<span class="note lead-origin" title="${title}"><span>Источник номера:</span> ${
    href ? html`<a href="${href}" target="_blank" rel="noopener noreferrer">${label}</a>` : label
  }</span>`;
}

/**
 * Shows the first three origins in stored order; further ones are left out.
 */
const leadPhoneOriginsHtml = (lead: LeadRecord) =>
  lead.phoneOrigins.slice(0, 3).map((origin) => originHtml(origin, lead));

/**
 * The select carries the lead's id in data-lead-status-select, by which actions.ts notes the
 * record when it is opened. Its tone is set from the status at drawing time, so it follows a new
 * status only when the lead is drawn again.
 */
function statusSelectHtml({ id, status }: LeadRecord): Html {
  const options = LEAD_STATUSES.map(
    ({ code, label }) => html`<option value="${code}"${code === status && html` selected`}>${label}</option>`,
  );
  return html`<select class="input lead-status tone-${leadTone(status)}" aria-label="Статус лида" data-lead-status-select="${id}" data-requires-write="shown">${options}</select>`;
}

function contactsHtml(lead: LeadRecord): Html {
  const chatUrl = safeLeadChatUrl(lead.chatUrl);
  // An empty address gives false, and the contacts are then drawn without a chat link.
  const chat = chatUrl !== "" && outsideLinkHtml(chatUrl, html`${icon("messages-square")}Переписка`);
  return contactLinksHtml(lead, waMessages(WA_TEMPLATES, lead), chat);
}

/**
 * Used by the open board row and by the classic card, so a change here shows in both.
 */
function actionsHtml(lead: LeadRecord, { canDelete }: LeadLook): Html {
  // The current status is not offered again: a lead in "callback" gets only "Не ответил" and
  // "Отказ".
  const statuses = STATUS_BUTTONS.filter(({ status }) => status !== lead.status).map(({ status, ...button }) =>
    buttonHtml({ ...button, isSmall: true, marks: { ...actionMarks(lead, "status"), "data-lead-status": status } }),
  );
  const quiet = { kind: "quiet", isSmall: true } as const;
  // A lead already scheduled gets no button for booking an interview; lbRowHtml keeps the same
  // rule for its icon, and the two should change together.
  return html`${lead.status !== "scheduled" && buttonHtml({ label: "Записать", icon: "calendar-plus", isSmall: true, marks: actionMarks(lead, "convert") })}
    ${statuses}<span class="lead-tools">
    ${iconButtonHtml({ ...quiet, label: "Изменить", icon: "pencil", marks: actionMarks(lead, "edit") })}
    ${canDelete && iconButtonHtml({ ...quiet, label: "Удалить", icon: "trash-2", marks: actionMarks(lead, "delete") })}</span>`;
}

/**
 * Details are built only for an open row, so a closed one holds no contact block, comment or
 * toolbar. Booking is at hand in both states, as an icon in the row and as a button in the
 * toolbar.
 */
export function lbRowHtml(lead: LeadRecord, isOpen: boolean, look: LeadLook): Html {
  const convert = { label: "Записать на собес", icon: "calendar-plus", kind: "quiet", isSmall: true } as const;
  const quick = html`${outsideLinkHtml(safeLeadChatUrl(lead.chatUrl), icon("messages-square"), "Открыть переписку с кандидатом")}
    ${quickContactsHtml(lead, waMessages(WA_TEMPLATES, lead))}
    ${lead.status !== "scheduled" && iconButtonHtml({ ...convert, marks: actionMarks(lead, "convert") })}`;
  // Empty parts are removed before joining, so a lead without a date or a city leaves no stray
  // separator.
  const facts = [formatPhone(lead.phone), fmtLeadDate(lead.leadDate, look.timezone), lead.cityName]
    .filter(Boolean)
    .join(" · ");
  return candidateRowHtml(lead, {
    key: lead.id,
    facts: [typed(facts), noShowHtml(lead), callbackHtml(lead), leadPhoneOriginsHtml(lead)],
    cells: [statusSelectHtml(lead), quick],
    opens: { "data-lb-toggle": lead.id, title: "Детали лида" },
    details:
      isOpen &&
      html`${attributionDetailHtml(lead)}${lead.comment && html`<p class="lead-comment">${icon("message-square")}${typed(lead.comment)}</p>`}
        ${contactsHtml(lead)}<div class="toolbar">${actionsHtml(lead, look)}</div>`,
    marks: { "data-lead-id": lead.id },
  });
}

/**
 * stuckDays is the number written on the chip, and undefined means the lead is not stuck. It is
 * compared with undefined rather than tested for truth, so 0 would still mark the card.
 */
export function leadCard(lead: LeadRecord, stuckDays: number | undefined, look: LeadLook): Html {
  const date = fmtLeadDate(lead.leadDate, look.timezone);
  const isStuck = stuckDays !== undefined;
  return recordCardHtml({
    key: lead.id,
    name: lead.name,
    head: html`${nameHtml(lead)}${statusSelectHtml(lead)}`,
    body: html`<p class="lead-comment">${typed([formatPhone(lead.phone), lead.comment].filter(Boolean).join(" · ") || "—")}</p>
      <div class="candidate-facts">
        ${isStuck && chipHtml(`застрял >${stuckDays}дн`, "bad", "alarm-clock")}${noShowHtml(lead)}${callbackHtml(lead)}
        ${lead.cityName && chipHtml(typed(lead.cityName), "muted", "map-pin")}
        ${date && html`<span class="chip tone-muted" title="${`Лид от ${date}`}">${icon("calendar")}${date}</span>`}
        ${leadPhoneOriginsHtml(lead)}
      </div>
      ${attributionDetailHtml(lead)}${contactsHtml(lead)}`,
    actions: actionsHtml(lead, look),
    marks: { "data-lead-id": lead.id, "data-stuck": isStuck },
  });
}
