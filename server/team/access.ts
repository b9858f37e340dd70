// A photographer's sign-in follows their card.
import type { SignIn } from "../../contracts/team";
import { managesUsers, seesCity } from "../ground/rights";
import { revokeSessions } from "../ground/sessions";
import type { Account } from "../ground/world";
import type { Card } from "./cards";

/**
 * Searches the accounts of the whole world, so a move between cities does not part a card from its
 * sign-in. There may be several, since a merge hands accounts over to the main card.
 */
export function accountsOf({ city, employee }: Card): Account[] {
  return city.world.accounts.filter(({ employeeId }) => employeeId === employee.id);
}

export const isAtWork = ({ employee: { status } }: Card) => status === "active" || status === "intern";

export function signInOf(card: Card): SignIn {
  const accounts = accountsOf(card);
  // One open account is enough for "open". The length is checked first because `every` is true for
  // an empty list.
  if (accounts.length) return { state: accounts.every(({ isClosed }) => isClosed) ? "closed" : "open", by: [] };
  const givers = card.city.world.accounts.filter(
    (account) => !account.isClosed && managesUsers(account) && seesCity(account, card.city),
  );
  return { state: "none", by: givers.map(({ fullName }) => fullName) };
}

/** Closing also signs the person out on every device. */
export function setAccess(card: Card, access: "open" | "closed"): void {
  // Without accounts nothing happens: opening creates none. Opening also brings back no revoked
  // session.
  for (const account of accountsOf(card)) {
    account.isClosed = access === "closed";
    if (account.isClosed) revokeSessions(card.city.world, account);
  }
}
