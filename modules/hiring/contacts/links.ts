// The ways to reach a candidate. All are plain links; the WhatsApp ones carry a prepared text.
import type { HiringCard } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { maxHref, telHref, waPhone } from "../../../lib/domain/phone";
import { serviceBrandHtml } from "../../../lib/screen/service-brand";
import "./contacts.css";

export interface WaTemplate {
  code: string;
  label: string;
  /** With the merge fields "{имя}" and "{город}". */
  text: string;
  /** The statuses for which it is suggested. */
  stages: readonly string[];
}

export interface WaMessage extends WaTemplate {
  isSuggested: boolean;
}

/** Filled for the card, those of its status first. `more` are further merge fields, by their bare names. */
export function waMessages(
  templates: readonly WaTemplate[],
  card: HiringCard & { status: string },
  more: Readonly<Record<string, string>> = {},
): WaMessage[] {
  const values: Record<string, string> = {
    имя: card.name.trim().split(/\s+/)[0] || "Здравствуйте",
    город: card.cityName,
    ...more,
  };
  return templates
    .map((template) => ({
      ...template,
      text: template.text.replace(/\{([^{}]+)\}/g, (field, name) => values[name] ?? field),
      isSuggested: template.stages.includes(card.status),
    }))
    .sort((a, b) => Number(b.isSuggested) - Number(a.isSuggested));
}

function waHref({ phone }: HiringCard, text: string): string {
  return `https://wa.me/${waPhone(phone)}?text=${encodeURIComponent(text)}`;
}

export function telegramHref({ telegram, phone }: HiringCard): string {
  const name = telegram.trim().replace(/^@/, "");
  if (name) return `https://t.me/${encodeURIComponent(name)}`;
  return waPhone(phone) && `tg://resolve?phone=${waPhone(phone)}`;
}

export function outsideLinkHtml(href: string, content: HtmlValue, iconOnlyLabel?: string): Html {
  if (!href) return html``;
  return iconOnlyLabel
    ? html`<a class="btn btn-quiet btn-sm btn-icon" href="${href}" target="_blank" rel="noopener noreferrer" title="${iconOnlyLabel}" aria-label="${iconOnlyLabel}">${content}</a>`
    : html`<a class="btn btn-sm" href="${href}" target="_blank" rel="noopener noreferrer">${content}</a>`;
}

/** Of one `name`, so that the browser keeps at most one open. */
function waMenuHtml(card: HiringCard, messages: readonly WaMessage[]): Html {
  if (!waPhone(card.phone)) return html``;
  const items = messages.map(
    ({ code, label, text, isSuggested }) =>
      html`<a class="menu-item${isSuggested ? " is-suggested" : ""}" href="${waHref(card, text)}" target="_blank" rel="noopener noreferrer" data-wa-template="${code}">${label}</a>`,
  );
  return html`<details class="wa-menu" name="wa-menu"><summary class="btn btn-sm">${serviceBrandHtml("whatsapp")}WhatsApp</summary><div class="menu">${items}</div></details>`;
}

/** `more` follows them in the same row. */
export function contactLinksHtml(card: HiringCard, messages: readonly WaMessage[], more?: Html | false): Html {
  const call = telHref(card.phone);
  if (!call && !telegramHref(card) && !more) return html`<p class="note">Нет контактов</p>`;
  return html`<div class="hire-contacts">
    ${call && html`<a class="btn btn-sm" href="${call}">${icon("phone")}Позвонить</a>`}
    ${waMenuHtml(card, messages)}
    ${outsideLinkHtml(maxHref(card.phone), html`${serviceBrandHtml("max")}<span>МАКС</span>`)}
    ${outsideLinkHtml(telegramHref(card), html`${serviceBrandHtml("telegram")}Telegram`)}
    ${more}
  </div>`;
}

/** For a folded row: WhatsApp with the first message, and the call. */
export function quickContactsHtml(card: HiringCard, [first]: readonly WaMessage[]): Html {
  const call = telHref(card.phone);
  if (!call) return html``;
  return html`${first && outsideLinkHtml(waHref(card, first.text), serviceBrandHtml("whatsapp"), "WhatsApp")}
    <a class="btn btn-quiet btn-sm btn-icon" href="${call}" title="Позвонить" aria-label="Позвонить">${icon("phone")}</a>`;
}
