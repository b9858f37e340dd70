// The one guard of every write that changes a date's money. The workday's trails pass it by themselves.
import { OWNERS } from "../../lib/settings";
import { agreedSharesIn, closuresOf } from "../director/records";
import { Refusal } from "../ground/http";
import type { World } from "../ground/world";

/** A city or a call: a month is closed for the whole network. */
type InWorld = { world: World };

export function isMoneyLocked({ world }: InWorld, date: string): boolean {
  return closuresOf(world).has(date.slice(0, 7));
}

/** Also of a month that is open again. */
export function wasMonthClosed({ world }: InWorld, date: string): boolean {
  return agreedSharesIn(world, date.slice(0, 7)) !== undefined;
}

/** Call it before anything is changed. */
export function demandMoneyUnlocked(where: InWorld, date: string): void {
  if (!isMoneyLocked(where, date)) return;
  const month = `${date.slice(5, 7)}.${date.slice(0, 4)}`;
  throw new Refusal(409, `Месяц ${month} закрыт — открыть его в «Дир» может только владелец или ${OWNERS.partner}`, {
    code: "MONEY_LOCKED",
  });
}
