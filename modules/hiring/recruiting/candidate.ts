// A lead or an interview in a list that holds both, and the row in which every list shows a candidate.
import type { HiringCard, InterviewRecord, InterviewStatus, LeadRecord, LeadStatus } from "../../../contracts/hiring";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { dottedDate } from "../../../lib/domain/dates";
import { formatPhone, maxHref, telHref } from "../../../lib/domain/phone";
import { type BoardRow, boardRowHtml } from "../../../lib/screen/look/board";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { avatarHtml } from "../../../lib/screen/look/person";
import type { Tone } from "../../../lib/screen/look/tone";
import { serviceBrandHtml } from "../../../lib/screen/service-brand";
import { outsideLinkHtml, quickContactsHtml, telegramHref } from "../contacts/links";
import { sourceBadgeHtml } from "../sources/badge";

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

type Named = Pick<HiringCard, "name" | "phone">;

export const nameOf = ({ name, phone }: Named) => name || formatPhone(phone) || "Без имени";

/** "Нина Соболева: «Не пришёл»", the mark by its name, for nobody knows whether it is a man. */
export const markedText = (card: Named, status: LeadStatus | InterviewStatus) =>
  `${nameOf(card)}: «${STATUSES[status].label}»`;

/** «Нина Соболева, 29.12 в 16:00». */
export const meetingText = (meeting: Named & Pick<InterviewRecord, "scheduledDate" | "time">) =>
  `${nameOf(meeting)}, ${dottedDate(meeting.scheduledDate).slice(0, 5)} в ${meeting.time}`;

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

export function nameHtml(card: HiringCard): Html {
  const name = card.name ? typed(card.name) : "Без имени";
  return html`<span class="candidate-name"><b>${name}</b>${sourceBadgeHtml(card, { compact: true })}</span>`;
}

/** `facts` are the second line. */
export function candidateRowHtml(
  card: HiringCard,
  { facts, ...row }: Omit<BoardRow, "title"> & { facts: HtmlValue },
): Html {
  return boardRowHtml({
    lead: avatarHtml({ name: card.name }),
    title: nameHtml(card),
    note: html`<span class="candidate-facts">${facts}</span>`,
    ...row,
  });
}

/** Only the links that can work. */
export function reachLinksHtml(card: HiringCard): Html {
  const { phone, telegram } = card;
  const hasHandle = /^[a-z]\w{4,31}$/i.test(telegram.trim().replace(/^@/, ""));
  return html`${[
    /^tel:\+\d{7,15}$/.test(telHref(phone)) && quickContactsHtml(card, []),
    hasHandle && outsideLinkHtml(telegramHref(card), serviceBrandHtml("telegram"), "Telegram"),
    digitsOf(phone).length >= 10 && outsideLinkHtml(maxHref(phone), serviceBrandHtml("max"), "МАКС"),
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
