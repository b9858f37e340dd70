// A lead or an interview in a list that holds both.
import type { HiringCard, InterviewRecord, InterviewStatus, LeadRecord, LeadStatus } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { maxHref, telHref } from "../../../lib/domain/phone";
import { emptyHtml } from "../../../lib/screen/look/panels";
import type { Tone } from "../../../lib/screen/look/tone";
import { telegramHref } from "../contacts/links";

export type Candidate = { isDuplicate?: boolean } & (
  | { kind: "lead"; card: LeadRecord; call?: "due" | "today" }
  | { kind: "interview"; card: InterviewRecord }
);

export const STATUSES: Readonly<Record<LeadStatus | InterviewStatus, { label: string; tone: Tone }>> = {
  new: { label: "Новый", tone: "info" },
  callback: { label: "Перезвонить", tone: "warn" },
  no_answer: { label: "Не ответил", tone: "muted" },
  scheduled: { label: "Записан", tone: "good" },
  refused: { label: "Отказ", tone: "muted" },
  planned: { label: "Ожидает подтверждения", tone: "warn" },
  confirmed: { label: "Подтверждён", tone: "info" },
  completed: { label: "Пришёл", tone: "good" },
  no_show: { label: "Не пришёл", tone: "bad" },
  cancelled: { label: "Отменён", tone: "muted" },
};

export const keyOf = ({ kind, card }: Candidate) => `${kind} ${card.cityCode} ${card.id}`;
const digitsOf = (text: string) => text.replace(/\D/g, "");

/** A query that looks like a phone also finds one that is written in another way. */
export function matchesQuery({ card }: Candidate, query: string): boolean {
  const needle = query.trim().toLocaleLowerCase("ru");
  const { name, phone, telegram, cityName, attribution, source, status } = card;
  const words = [name, phone, telegram, cityName, attribution.sourceLabel, source, status, STATUSES[status].label];
  if (words.join(" ").toLocaleLowerCase("ru").includes(needle)) return true;
  return /^[\d\s+()-]+$/.test(needle) && /\d/.test(needle) && digitsOf(phone).includes(digitsOf(needle));
}

export function nameHtml({ name }: HiringCard): Html {
  return name ? html`<b data-i18n-skip>${name}</b>` : html`<b>Без имени</b>`;
}

export function contactLineHtml({ phone, telegram, attribution, source }: HiringCard): Html {
  return dotted([phone, telegram, attribution.sourceLabel || source].filter(Boolean));
}

/** Only the links that can work. */
export function reachLinksHtml(card: HiringCard): Html {
  const { phone, telegram } = card;
  const handle = telegram.trim().replace(/^@/, "");
  const outside = (href: string, label: string) =>
    html`<a class="btn btn-quiet btn-sm" href="${href}" target="_blank" rel="noopener noreferrer">${label}</a>`;
  return html`${[
    /^tel:\+\d{7,15}$/.test(telHref(phone)) &&
      html`<a class="btn btn-quiet btn-sm" href="${telHref(phone)}">${icon("phone")}Позвонить</a>`,
    /^[a-z]\w{4,31}$/i.test(handle) && outside(telegramHref(card), "Telegram"),
    digitsOf(phone).length >= 10 && outside(maxHref(phone), "МАКС"),
  ]}`;
}

/** Of all that there are, none is left by the search, the day or the stage. */
export function nobodyHtml(all: readonly Candidate[]): Html {
  if (all.length > 0) return emptyHtml({ icon: "search", title: "Нет записей по выбранным условиям." });
  return emptyHtml({
    icon: "users",
    title: "Кандидатов пока нет",
    text: "Начни с лида или сразу запиши на собеседование.",
  });
}
