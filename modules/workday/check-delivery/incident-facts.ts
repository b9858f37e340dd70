/*
 * Turns a bot's delivery event into markup: single formatted values, the list of its facts, the
 * notice about its photo and a folding block. Titles and time zones are looked up by city code in
 * the shared page state, currency and locale in globals. checkDeliveryFacts gathers label and
 * value pairs and hands them to factsHtml, which drops the empty ones. So a missing value either
 * gets words of its own or is passed on empty to make its row disappear.
 */
import type { CheckDeliveryItem } from "../../../contracts/check-delivery";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { DELIVERY_STATES } from "../../../lib/domain/check-delivery";
import { dottedDate } from "../../../lib/domain/dates";
import { formatMinor } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { serviceBrandHtml } from "../../../lib/screen/service-brand";
import { state } from "../page";
import { checkDeliveryTime, isFromTelegram, sourceMessageLink } from "./incident-rules";

function cityOf(code: string) {
  return state.cities.find((city) => city.code === code);
}

export function cityTitle(code: string): string {
  // A city that is not in the list shows its bare code; the words are left for an empty code.
  return cityOf(code)?.title || code || "Не определён";
}

export function sourceTime(stamp: string, city: string): string {
  // An unlisted city gives an undefined zone, and checkDeliveryTime then uses its default, UTC.
  return checkDeliveryTime(stamp, cityOf(city)?.timezone);
}

/** Unlike other sums this one keeps its kopecks: it is compared with the message that it came from. */
export function checkDeliveryMoney({ city, amount }: { city: string; amount: number }): string {
  const { currency, locale } = globals.cityMoneyMeta(city);
  // formatMinor takes hundredths while the amount comes in whole units: 900.5 becomes 90 050. A
  // caller that holds minor units divides by 100 first.
  return formatMinor(amount * 100, currency, locale);
}

export function nameHtml(name: string, unknown: string): Html {
  return name ? html`<span data-i18n-skip>${name}</span>` : html`<span>${unknown}</span>`;
}

/** A fact without a value is left out. */
export function factsHtml(facts: readonly (readonly [label: string, value: HtmlValue])[]): Html {
  // The comparison is strict so that a zero stays: 0 attempts is a fact, and a plain truthiness
  // test would drop it.
  const known = facts.filter(([, value]) => value !== "" && value !== false);
  return html`<dl class="incident-facts">${known.map(([label, value]) => html`<dt>${label}</dt><dd>${value}</dd>`)}</dl>`;
}

export function checkDeliverySource(item: CheckDeliveryItem): Html {
  const link = sourceMessageLink(item);
  return html`<div class="incident-source">
    ${icon("image-off")}
    <p><b>Фото не передано в очередь</b><span class="note">Сверьте исходное сообщение перед решением.</span></p>
    ${link && html`<a class="btn btn-sm" href="${link}" target="_blank" rel="noopener noreferrer">${icon("external-link")}Открыть сообщение</a>`}
  </div>`;
}

export function checkDeliveryFacts(item: CheckDeliveryItem): Html {
  // An empty stamp stays empty here, whereas sourceTime would turn it into «Не передано». That
  // lets the last attempt say «Не было» and the row of the next attempt vanish.
  const time = (stamp: string) => stamp && sourceTime(stamp, item.city);
  const channel = isFromTelegram(item) ? "Telegram" : item.source === "vk" ? "VK" : item.source || "Бот";
  return factsHtml([
    ["Город", cityTitle(item.city)],
    ["Сотрудник", nameHtml(item.employee, "Не определён")],
    ["Сумма", checkDeliveryMoney(item)],
    ["Состояние", DELIVERY_STATES[item.status] ?? (item.status || "Неизвестно")],
    ["Время источника", sourceTime(item.eventAt, item.city)],
    ["Рабочая дата", dottedDate(item.businessDate) || "Не определена"],
    ["Канал", html`${serviceBrandHtml(item.source)} ${channel}`],
    ["Событие", item.id],
    ["Чат источника", item.chatId || "Не передан"],
    ["Сообщение", item.messageId || "Не передано"],
    ["Последняя попытка", time(item.lastAttemptAt) || "Не было"],
    ["Попыток", item.attempts],
    ["Следующая попытка", time(item.nextAttemptAt)],
    ["Запись CRM", item.checkId],
    ["Ответ обработки", item.lastError],
  ]);
}

export function foldedHtml(title: string, content: HtmlValue): Html {
  return html`<details class="incident-details"><summary>${title}${icon("chevron-down", "fold-mark")}</summary>${content}</details>`;
}
