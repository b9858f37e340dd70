// The bot checks that are not in the money yet, and why.
import type { CheckDeliveryItem, CheckGuardEvent, IncidentGroup } from "../../../contracts/check-delivery";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { checkIncidentGroup, NOBODYS_CHECK } from "../../../lib/domain/check-delivery";
import { dottedDate } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { revealRow } from "../../../lib/screen/reveal";
import { pluralize } from "../../../lib/text";
import { elements, state } from "../page";
import {
  checkDeliveryFacts,
  checkDeliveryMoney,
  checkDeliverySource,
  cityTitle,
  factsHtml,
  foldedHtml,
  nameHtml,
  sourceTime,
} from "./incident-facts";
import { checkGuardGroupCandidates, isSenderBlocked } from "./incident-rules";
import { paintWaiting } from "./reconciliation";

/**
 * The order here is the order of the filter buttons. "as const" keeps each group a literal type,
 * which lets showIncidentGroup turn a plain string into a valid group without a cast.
 */
const GROUPS = [
  { group: "attention", label: "Требуют решения", empty: "В загруженной очереди нет чеков, требующих решения." },
  { group: "waiting", label: "В обработке", empty: "Нет ожидающих обработки событий." },
  { group: "recorded", label: "Уже в CRM", empty: "В загруженной очереди нет событий с подтверждённой записью CRM." },
] as const;

/**
 * Shared by both kinds of card, so a recorded check reads the same whichever list it came from.
 */
const RECORDED = "Уже в CRM · повтор не нужен";

/**
 * Used only for deliveries that are not recorded yet. A status without an entry is shown as
 * "Требует проверки".
 */
const DELIVERY_STATES = new Map([
  ["retry", "Повтор запланирован"],
  ["paused", "Доставка приостановлена"],
  ["conflict", "Конфликт данных"],
  ["quarantine", "Требует ручной проверки"],
  ["pending", "Ожидает доставки"],
]);

/**
 * A code without an entry is still shown, with its underscores turned into spaces.
 */
const GUARD_REASONS = new Map([
  ["identity_unknown", "отправитель не найден среди активных сотрудников"],
  ["identity_ambiguous", "найдено несколько карточек сотрудника"],
  ["numeric_identity_mismatch", "числовой ID не совпал с карточкой"],
  ["missing_numeric_identity", "нет подтверждённого числового ID"],
  ["identity_blocked", "отправитель временно заблокирован"],
  ["more_than_5_checks_in_60s", "больше 5 чеков за 60 секунд"],
  ["more_than_100k_in_10m", "больше 100 000 ₽ за 10 минут"],
  ["single_check_over_50k", "один чек больше 50 000 ₽"],
]);

/**
 * Kept outside the drawing functions so that the choice survives a repaint. The pressed button,
 * the hidden cards and the empty note all follow it, so change it through showIncidentGroup, which
 * also repaints.
 */
let shownGroup: IncidentGroup = "attention";

/**
 * The folded face of a card, common to deliveries and guard events. The caller has already settled
 * every fallback, so nothing is checked here.
 */
function summaryHtml(who: Html, amount: string, status: string, when: string, why: Html): Html {
  return html`<summary>
    <b>${who} · <span class="amount">${amount}</span></b>
    <span class="caption"><span>${status}</span> · ${when}</span>
    <span class="note">${why}</span>
    ${icon("chevron-down", "fold-mark")}
  </summary>`;
}

function deliveryCardHtml(item: CheckDeliveryItem): Html {
  const group = checkIncidentGroup(item);
  // The group outranks the status: a recorded item says so even if its status is still "retry".
  const status = group === "recorded" ? RECORDED : (DELIVERY_STATES.get(item.status) ?? "Требует проверки");
  // || and not ??, so an empty error text also gives way to the next reason.
  const reason = item.lastError || item.retryBlockedReason || "Откройте событие для проверки";
  const summary = summaryHtml(
    nameHtml(item.employee, "Сотрудник не определён"),
    checkDeliveryMoney(item),
    status,
    dottedDate(item.businessDate) || sourceTime(item.eventAt, item.city),
    html`<span>${reason}</span> · №${item.id}`,
  );
  // Cards of the other groups are drawn too, only hidden, so switching the filter changes an
  // attribute and keeps what was unfolded. The word before the id in data-key keeps a delivery
  // apart from a guard event, since both stand in the same container. Closing is offered only in
  // the "attention" group.
  return html`<details class="incident" data-record data-key="delivery ${item.id}" data-delivery-id="${item.id}" data-incident-group="${group}"${group !== shownGroup && html` hidden`}>
    ${summary}
    <div class="incident-body">
      <div class="incident-actions">
        <button class="btn btn-sm" type="button" data-preview-check-delivery="${item.id}">Разобрать чек</button>
        ${group === "attention" && html`<button class="btn btn-sm btn-quiet" type="button" data-resolve-check-delivery="${item.id}" data-requires-write>Закрыть событие</button>`}
      </div>
      ${checkDeliverySource(item)}
      ${foldedHtml("Технические данные", checkDeliveryFacts(item))}
    </div>
  </details>`;
}

/**
 * Draws only the buttons that the event itself lists in availableActions. For example, "approve",
 * "reject" and "ack" give a worded approve button and two icons, while "reject" and "block"
 * without "approve" give a worded reject button and one icon.
 */
function guardActionsHtml(event: CheckGuardEvent): Html {
  const offers = (action: string) => event.availableActions.includes(action);
  // actOnGuardEvent reads the action and the event key back from these attributes, so their names
  // must change together with it.
  const marks = (action: string) =>
    html`type="button" data-key="${action}" data-check-guard-action="${action}" data-check-guard-event="${event.eventKey}" data-requires-write`;
  const iconButton = (action: string, label: string, mark: Html) =>
    offers(action) &&
    html`<button class="btn btn-sm btn-icon" ${marks(action)} aria-label="${label}" title="${label}">${mark}</button>`;
  // When rejecting is possible and approving is not, rejecting becomes the main button and gets
  // its words instead of a bare icon.
  const isOnlyRejected = offers("reject") && !offers("approve");
  // Counts the checks that one answer could approve together; the group button appears from two
  // upwards. approveSenderChecks counts again with the same function when pressed, so its number
  // may differ from the one drawn here.
  const together = offers("approve")
    ? checkGuardGroupCandidates(state._checkGuardInbox ?? [], event.identity).length
    : 0;
  // The group button carries the sender's identity as JSON, which approveSenderChecks parses back.
  return html`<div class="incident-actions">
    ${offers("approve") && html`<button class="btn btn-sm" ${marks("approve")}>Одобрить</button>`}
    ${together > 1 && html`<button class="btn btn-sm" type="button" data-key="group" data-approve-guard-group="${JSON.stringify(event.identity)}" data-requires-write>Одобрить ${together}</button>`}
    ${isOnlyRejected ? html`<button class="btn btn-sm" ${marks("reject")}>Отклонить чек</button>` : iconButton("reject", "Отклонить чек", icon("x"))}
    ${isSenderBlocked(event) ? iconButton("unblock", "Снять блокировку", icon("lock-open")) : iconButton("block", "Заблокировать отправителя", icon("ban"))}
    ${iconButton("ack", "Проверено", icon("check-check"))}
  </div>
  ${isOnlyRejected && !event.employeeName && html`<p class="note">${NOBODYS_CHECK}</p>`}`;
}

function guardCardHtml(event: CheckGuardEvent): Html {
  const group = checkIncidentGroup(event);
  const observed = group === "recorded";
  const time = sourceTime(event.sourceEventAt, event.city);
  // The separator is put before each reason but the first, so two reasons read "a; b". An unknown
  // code such as "some_new_code" appears as "some new code".
  const reasons = event.reasons.map(
    (code, index) => html`${index > 0 && "; "}<span>${GUARD_REASONS.get(code) ?? code.replaceAll("_", " ")}</span>`,
  );
  const summary = summaryHtml(
    nameHtml(event.employeeName || event.identityDisplay, "Неизвестный отправитель"),
    globals.formatMoney(event.amount),
    observed ? RECORDED : "Требует решения",
    dottedDate(event.businessDate) || time,
    html`${reasons.length ? reasons : "Причина не указана"}`,
  );
  // A channel other than "vk" or "telegram" is shown as CRM. The end of a block is passed on only
  // while isSenderBlocked holds for the event.
  const facts = factsHtml([
    ["Канал", event.channel === "vk" ? "VK" : event.channel === "telegram" ? "TG" : "CRM"],
    ["Город", cityTitle(event.city)],
    ["Событие", event.eventKey],
    ["Время источника", time],
    ["Блокировка до", isSenderBlocked(event) && event.blockedUntil],
  ]);
  // Without canAct the card loses its buttons but keeps the reasons and the facts.
  return html`<details class="incident ${observed ? "is-observed" : "is-quarantined"}" data-record data-key="guard ${event.eventKey}" data-guard-key="${event.eventKey}" data-incident-group="${group}"${group !== shownGroup && html` hidden`}>
    ${summary}
    <div class="incident-body">
      ${event.canAct && guardActionsHtml(event)}
      <p class="note">Фото не передано. Сверьте исходное сообщение перед решением.</p>
      ${foldedHtml("Технические данные", facts)}
    </div>
  </details>`;
}

function boardHtml(deliveries: readonly CheckDeliveryItem[], guarded: readonly CheckGuardEvent[]): Html {
  // Both lists are sorted into groups by the same function as the cards, so the counters agree
  // with what each filter shows.
  const groups = [...guarded, ...deliveries].map(checkIncidentGroup);
  const count = (group: IncidentGroup) => groups.filter((other) => other === group).length;
  const filters = GROUPS.map(
    ({ group, label }) =>
      html`<button type="button" data-incident-filter="${group}" aria-pressed="${String(group === shownGroup)}">${label} <b>${count(group)}</b></button>`,
  );
  // False as soon as the shown group has a card; otherwise the sentence of that group.
  const emptyNote = count(shownGroup) === 0 && GROUPS.find(({ group }) => group === shownGroup)?.empty;
  // The board is drawn open while something is not recorded yet. With three recorded out of six it
  // is open; with three out of three it is folded.
  return html`<details class="panel triage" data-delivery-board${count("recorded") < groups.length && html` open`}>
    <summary>
      <b>Чеки · разбор</b>
      <span class="caption"><b>${count("attention")} ${pluralize(count("attention"), "требует", "требуют", "требуют")} решения</b> · <span>${count("waiting")} в обработке</span> · <span>${count("recorded")} в CRM</span></span>
      ${icon("chevron-down", "fold-mark")}
    </summary>
    <div class="segments" role="group" aria-label="Состояние чеков">${filters}</div>
    ${emptyNote && html`<p class="triage-empty caption">${emptyNote}</p>`}
    <div class="incidents">${guarded.map(guardCardHtml)}${deliveries.map(deliveryCardHtml)}</div>
  </details>`;
}

/** Patched, not replaced: what the operator has unfolded stays unfolded while the lists are read again. */
export function renderCheckDeliveryAttention(): void {
  // A list that is not there counts as empty, so drawing before the first load is allowed.
  const deliveries = state._checkDeliveryInbox ?? [];
  const guarded = state._checkGuardInbox ?? [];
  const isEmpty = deliveries.length + guarded.length === 0;
  // With nothing in either list the whole board goes, filters included, instead of showing three
  // zeros.
  patch(elements.checkDeliveryList, isEmpty ? html`` : boardHtml(deliveries, guarded));
  paintWaiting();
}

export function showIncidentGroup(name: string | undefined): void {
  // A missing or unknown name keeps the present group; the board is repainted all the same.
  shownGroup = GROUPS.find(({ group }) => group === name)?.group ?? shownGroup;
  renderCheckDeliveryAttention();
}

/** The first case, unfolded, so that its buttons show. */
export function leadToWaiting(): void {
  // Must come first: the cards of this group may be hidden under another filter, and a hidden card
  // could not be shown to anyone.
  showIncidentGroup("attention");
  // The first in page order, so a guard event comes before a delivery.
  const check = elements.checkDeliveryList.querySelector('[data-incident-group="attention"]');
  // Both the board and the card have to be open, since a card inside a folded board stays out of
  // sight. Forcing the attribute leaves an already open one open.
  for (const folded of [check?.closest(".triage"), check]) folded?.toggleAttribute("open", true);
  // If no check needs a decision, the first mismatch row is shown instead.
  revealRow(check ?? elements.checksMismatch.querySelector(".mismatch"));
}
