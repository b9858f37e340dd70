import type { Html } from "../../contracts/html";
import type { PaidStatus, PayoutEntry } from "../../contracts/payroll";
import { dotted } from "../../lib/dom/dotted";
import { html, typed } from "../../lib/dom/html";
import { parseTimestamp } from "../../lib/domain/dates";
import { chipHtml } from "../../lib/screen/look/controls";
import type { Tone } from "../../lib/screen/look/tone";
import { money } from "../../lib/screen/rail-figures";

interface StatusMeta {
  tone: Tone;
  label: string;
}

const TONES: Readonly<Record<PaidStatus, Tone>> = { paid: "good", partial: "warn", unpaid: "muted" };

/** For a row, which has the sums in columns of their own. `isWhole` where nothing can come on top: a month without open days. */
export function payoutStatusMeta(status: PaidStatus, isWhole: boolean): StatusMeta {
  const labels = { paid: isWhole ? "Выплачено полностью" : "Выплачено", partial: "Частично", unpaid: "Не выплачено" };
  return { tone: TONES[status], label: labels[status] };
}

export function payslipStatusMeta(status: PaidStatus, isWhole: boolean, left: number): StatusMeta {
  const { tone, label } = payoutStatusMeta(status, isWhole);
  return { tone, label: status === "partial" ? `${label} · остаток ${money(left)}` : label };
}

/** Beside the status: that a period is paid does not say that it got too much. */
export function overpaidHtml(amount: number): Html | false {
  return amount > 0 && chipHtml(`Переплата ${money(amount)}`, "bad");
}

/** «20.06.2026, 21:38» by the device's clock. */
function formatPayoutDate(value: string): string {
  return parseTimestamp(value)?.toLocaleString("ru-RU", { dateStyle: "short", timeStyle: "short" }) ?? (value || "—");
}

export function paidWhenHtml({ paidAt, paidByName }: PayoutEntry): Html {
  return html`<span class="note">${dotted([formatPayoutDate(paidAt), ...(paidByName ? [typed(paidByName)] : [])])}</span>`;
}
