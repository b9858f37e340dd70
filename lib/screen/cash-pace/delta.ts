// How far the takings are from the usual, in figures and in words.
import { formatAmount } from "../../domain/money";

export interface PaceDelta {
  amount: number;
  /** Null where nothing is usual yet. */
  percent: number | null;
}

const WARNING_DOWN_TO_PERCENT = -15;

export function cashPaceMoney(amount: number | null, currency = "RUB"): string {
  return amount === null ? "—" : formatAmount(amount, currency, "ru-RU");
}

/**
 * An unknown side gives null, which is not the same as a difference of 0. A usual amount of 0
 * still gives an amount but no percent, as there is nothing to divide by.
 */
export function homeCashPaceDelta(actual: number | null, expected: number | null): PaceDelta | null {
  if (actual === null || expected === null) return null;
  const amount = actual - expected;
  return { amount, percent: expected > 0 ? Math.round((amount / expected) * 100) : null };
}

export function homeCashPaceTone(delta: PaceDelta | null): "good" | "warn" | "bad" | "muted" {
  if (!delta) return "muted";
  if (delta.amount >= 0) return "good";
  // The percent is already rounded here: 846 against 1000 is -15.4%, becomes -15 and is still a
  // warning, while 840 gives -16 and is bad. A shortfall without a percent counts as 0 and so is a
  // warning too.
  return (delta.percent ?? 0) >= WARNING_DOWN_TO_PERCENT ? "warn" : "bad";
}

export function homeCashPaceDeltaText(delta: PaceDelta | null, currency: string, compact = false): string {
  if (!delta) return "Факт ещё не рассчитан";
  if (Math.abs(delta.amount) < 1) return compact ? "ровно по темпу" : "Точно в обычном темпе";
  const money = cashPaceMoney(Math.abs(delta.amount), currency);
  const words = delta.amount > 0 ? `выше на ${money}` : `ниже на ${money}`;
  return delta.percent === null ? words : `${words} · ${Math.abs(delta.percent)}%`;
}
