/**
 * What every correction of a recorded check has in common, a manager's and a photographer's own.
 *
 *   const correction = beginCorrection(check.id, check.amount);       when the person starts, not when they send
 *   const fields = await askCorrectedAmount(host, correction, typed, "1 500 ₽ → 1 200 ₽", "Причина попадёт…");
 *   if (fields) await send({ ...fields, ...correction.expectations() });
 */
import type { DangerDecision } from "../../contracts/dialogs";
import type { Host } from "../../contracts/host";

export interface Correction {
  id: string;
  /** The amount that the person saw. */
  amount: number;
  /** What follows a write is shown only to the person who made it. */
  isSameActor(): boolean;
  /** Who saw which amount, so that the server can refuse a stale write. Throws once somebody else is acting. */
  expectations(): { expected_amount_minor: number; expected_actor: string };
}

export function beginCorrection(id: string, amount: number): Correction {
  const outbox = globalThis.TarkelPWA;
  const actor = outbox?.actingRef() ?? "";
  const isSameActor = () => (outbox?.actingRef() ?? "") === actor;
  return {
    id,
    amount,
    isSameActor,
    expectations() {
      if (!actor || outbox?.OFFLINE.paused || !isSameActor())
        throw new Error("Аккаунт изменился. Обнови список чеков.");
      return { expected_amount_minor: Math.round(amount * 100), expected_actor: actor };
    },
  };
}

/** The cabinet shows it beside the check, and an unkind word can't be taken back. */
export function readByPhotographer(name: string): string {
  return name.trim() && `Причину прочитает ${name.trim()}.`;
}

/** So much more is rather a digit too many, or the new sum typed behind the old one. */
const UNUSUAL_RISE = 10;

/** The fields of the write; null when there is nothing to write. Only a reduction needs a reason. */
export async function askCorrectedAmount(
  { confirm, danger }: Pick<Host, "confirm" | "danger">,
  correction: Correction,
  amount: number,
  change: string,
  whoReadsReason: string,
): Promise<({ amount: number } & Partial<DangerDecision>) | null> {
  if (!(amount > 0) || amount === correction.amount) return null;
  if (amount > correction.amount) {
    const isUnusual = amount >= correction.amount * UNUSUAL_RISE;
    const question = `Увеличить сумму чека?\n${change}. Проверь, нет ли лишней цифры.`;
    return !isUnusual || (await confirm(question, { okLabel: "Увеличить чек" })) ? { amount } : null;
  }
  const detail = `${change}. ${whoReadsReason}`;
  const decision = await danger({ title: "Уменьшить сумму чека?", detail, okText: "Уменьшить чек" });
  return decision ? { amount, ...decision } : null;
}
