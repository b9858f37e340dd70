// What a person may do with a duel. The flags on the cards and the commands both ask here.
import { isAdministrator, isApprover, isManagement, seesCity } from "../ground/rights";
import type { Account, City } from "../ground/world";
import { isMoneyLocked } from "../summary/money-guard";
import { businessDate } from "../workday/days";
import { citiesOf, type Duel, isOfCities, type Side } from "./duel";

function mayAct(account: Account): boolean {
  return isManagement(account) && !account.rights.read_only_admin;
}

export function mayApprove(account: Account): boolean {
  return mayAct(account) && isApprover(account);
}

export function mayCrossCities(account: Account): boolean {
  return mayAct(account) && isAdministrator(account);
}

/** Once the day is over its takings are known, and a "yes" would be a sure win. */
export function awaitsConsent({ status, sides }: Duel): boolean {
  return status === "pending" && sides.every(({ city, date }) => date >= businessDate(city));
}

export function leads(account: Account, side: Side): boolean {
  return side.leader?.id === account.id;
}

/** The cities that this person's "yes" would confirm. */
export function sidesToConfirm(account: Account, sides: readonly Side[]): Side[] {
  const speaksFor = (side: Side) => seesCity(account, side.city) && (leads(account, side) || mayApprove(account));
  return account.rights.read_only_admin ? [] : sides.filter((side) => !side.confirmed && speaksFor(side));
}

/**
 * May approve, finish, cancel and decide a tie. Once a duel of cities runs, a leader whose own salary is at stake may
 * not: they could stop it while they are ahead.
 */
export function mayManage(account: Account, duel: Duel): boolean {
  const isOwn = (city: City) => seesCity(account, city);
  if (!mayAct(account)) return false;
  if (!isOfCities(duel)) return citiesOf(duel).every(isOwn) && (!duel.crossCity || mayCrossCities(account));
  const hasStake = duel.status !== "pending" && duel.sides.some((side) => leads(account, side));
  return citiesOf(duel).some(isOwn) && (!hasStake || mayApprove(account));
}

/** Also a final, while no month that it was played in is closed. */
export function mayCallOff(account: Account, duel: Duel): boolean {
  const isFixed = duel.status === "settled" && duel.sides.some(({ city, date }) => isMoneyLocked(city, date));
  return duel.status !== "cancelled" && !isFixed && mayManage(account, duel);
}
