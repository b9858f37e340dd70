// What the photographer's pay is made of, and what has become of it.
import type { Html } from "../../contracts/html";
import type { PortalBonus, PortalOtherPay, PortalSettlement } from "../../contracts/portal-today";
import { html, typed } from "../../lib/dom/html";
import { dayAndMonth, monthLabelRu, type Period } from "../../lib/domain/calendar";
import { formatShortDate } from "../../lib/domain/dates";
import { asNumber, asNumbers, asRecords, asText } from "../../lib/parse";
import { fmtRub, signedMoney } from "./cabinet";

type Fields = Record<string, unknown>;

const OTHER_PAY: Record<keyof PortalOtherPay, string> = {
  trainee: "Стажёры",
  referralBonus: "Рефералы",
  duelAdjustment: "Зарубы",
};
const OTHER_PARTS = Object.keys(OTHER_PAY) as (keyof PortalOtherPay)[];

export function parseOtherPay(pay: Fields): PortalOtherPay {
  return asNumbers(pay, OTHER_PARTS);
}

export function parseBonuses(bonuses: unknown): PortalBonus[] {
  return asRecords(bonuses).map(({ amount, reason }) => ({ amount: asNumber(amount), reason: asText(reason) }));
}

interface PayPart {
  label: string;
  reason?: string;
  amount: number;
}

/** One by one: in a single sum what was won and what was lost hide each other. */
export function otherPayParts(pay: PortalOtherPay, bonuses: PortalBonus[] = []): PayPart[] {
  const parts = [
    ...bonuses.map((bonus) => ({ label: "Бонус", ...bonus })),
    ...OTHER_PARTS.map((part) => ({ label: OTHER_PAY[part], amount: pay[part] })),
  ];
  return parts.filter(({ amount }) => amount !== 0);
}

export function payPartsHtml(parts: readonly PayPart[]): Html {
  return html`${parts.map(
    ({ label, reason, amount }) =>
      html`<span class="note pay-part"><span>${label}</span>${reason && typed(` · ${reason}`)} <span>${signedMoney(amount)}</span></span> `,
  )}`;
}

export function parseSettlement(reply: Fields): PortalSettlement {
  return {
    ...asNumbers(reply, ["paid", "payouts", "left", "takenOff", "advance"]),
    paidAt: asText(reply.paidAt),
    takenOffFor: asRecords(reply.takenOffFor).map(({ from, to }) => ({ from: asText(from), to: asText(to) })),
  };
}

export function monthName(month: string): string {
  return monthLabelRu(month).split(" ")[0]?.toLowerCase() ?? "";
}

/** «октябрь», or within the month itself «1–10 ноября». */
function periodName({ from, to }: Period, month: string): string {
  return from.startsWith(month) ? `${Number(from.slice(8))}–${dayAndMonth(to)}` : monthName(from.slice(0, 7));
}

/** With the date of the latest. */
export function payoutLabel(paidAt: string, count = 1): string {
  return `${count > 1 ? "Выплаты по" : "Выплата"} ${formatShortDate(paidAt.slice(0, 10)).replace(/^0/, "")}`;
}

/** What has been paid for a period of that month, and what has not. Nothing before the first payout. */
export function settlementHtml(settlement: PortalSettlement, month: string): Html | false {
  const { paid, payouts, paidAt, left, takenOff, takenOffFor, advance } = settlement;
  const periods = [...new Set(takenOffFor.map((period) => periodName(period, month)))].join(" и ");
  const lines = [
    { label: payoutLabel(paidAt, payouts), amount: paid },
    { label: "Из них в счёт следующей", amount: advance },
    { label: periods ? `Удержано за ${periods}` : "Удержано", amount: takenOff },
  ].filter(({ amount }) => amount > 0);
  if (!lines.length) return false;
  return html`${[...lines, { label: "Осталось", amount: left }].map(
    ({ label, amount }) => html`<span class="portal-line"><span>${label}</span> <b>${fmtRub(amount)}</b></span> `,
  )}`;
}

/** Days that nobody has closed yet, or that were opened for a correction. */
export function withoutHtml(openDates: readonly string[]): Html | false {
  return openDates.length > 0 && html`<span>пока без ${openDates.map(dayAndMonth).join(", ")}</span>`;
}
