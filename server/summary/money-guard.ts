// The one guard of every write that changes a date's money. The workday's trails pass it by themselves.
import { Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import type { City } from "../ground/world";

/** Says in the person's words why the date's money may no longer change, or nothing when it may. */
export type MoneyLock = (city: City, date: string) => string | undefined;

/** A domain that freezes dates puts its lock into this list. */
export const moneyLocksOf = worldRecords((): MoneyLock[] => []);

export function isMoneyLocked(city: City, date: string): boolean {
  return moneyLocksOf(city.world).some((lock) => lock(city, date));
}

/** Call it before anything is changed. */
export function demandMoneyUnlocked(city: City, date: string): void {
  for (const lock of moneyLocksOf(city.world)) {
    const reason = lock(city, date);
    if (reason) throw new Refusal(409, reason, { code: "MONEY_LOCKED" });
  }
}
