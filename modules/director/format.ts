import { NETWORK_CURRENCY } from "../../lib/domain/director";
import { formatAmount } from "../../lib/domain/money";
import { fmtPct as percentText } from "../../lib/text";

/** A figure of the network, whichever city is current. */
export function roubles(amount: number | undefined): string {
  return formatAmount(amount, NETWORK_CURRENCY, "ru-RU");
}

export const unpaidLeadersText = (sum: string) => `руководителям не выплачено ${sum}`;

/** «65,8 %», or a dash where there was nothing to divide by. */
export function fmtPct(percent: number | null | undefined): string {
  return typeof percent === "number" && Number.isFinite(percent) ? percentText(percent) : "—";
}
