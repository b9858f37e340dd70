// A photographer's sign-in follows their card.
import { revokeSessions } from "../ground/sessions";
import type { Account } from "../ground/world";
import type { Card } from "./cards";

export function accountsOf({ city, employee }: Card): Account[] {
  return city.world.accounts.filter(({ employeeId }) => employeeId === employee.id);
}

/** Closing also signs the person out on every device. */
export function setAccess(card: Card, access: "open" | "closed"): void {
  for (const account of accountsOf(card)) {
    account.isClosed = access === "closed";
    if (account.isClosed) revokeSessions(card.city.world, account);
  }
}
