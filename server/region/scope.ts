// Whose cities a read of the region is about, and who may ask. A 403 erases what the caller's device has saved, so it
// is only for those who have no region at all, and for somebody else's; every other obstacle is a 409.
import type { RegionalOption, RegionalRole } from "../../contracts/network-today";
import { asText } from "../../lib/parse";
import { holdsCity } from "../cities/holders";
import { mayHaveEarned } from "../cities/regionals";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import {
  demand,
  hasManagersShell,
  isApprover,
  isManagement,
  type Right,
  seesCity,
  visibleCities,
} from "../ground/rights";
import type { Account, City } from "../ground/world";

/** These look at every manager, and at all cities that they see. */
export const choosesManager: Right = (account) =>
  isApprover(account) || (isManagement(account) && account.rights.can_view_all === true);

/** Also somebody who has lost all cities: what these have brought is still owed. */
export const readsRegion: Right = (account) =>
  choosesManager(account) || (hasManagersShell(account) && account.rights.can_view_regional === true);

export function opensRegionOf(account: Account, manager: Account): boolean {
  return account === manager ? readsRegion(account) : choosesManager(account);
}

export interface Region {
  subject: Account;
  /** Those that the subject holds and the caller sees, in the network's order. */
  cities: City[];
}

function heldBy(cities: readonly City[], account: Account, role?: RegionalRole): City[] {
  return cities.filter((city) => holdsCity(account, city, role));
}

function regionOf({ world, account }: Call, subject: Account): Region {
  return { subject, cities: heldBy(visibleCities(world, account), subject) };
}

/** In the order of their accounts. */
function managers(call: Call): Region[] {
  return call.world.accounts.map((account) => regionOf(call, account)).filter(({ cities }) => cities.length > 0);
}

export function regionalOptions(call: Call): RegionalOption[] {
  if (!choosesManager(call.account)) return [];
  return managers(call).map(({ subject, cities }) => {
    const codes = (role: RegionalRole) => heldBy(cities, subject, role).map(({ code }) => code);
    const [regionalCityCodes, regionalDirectorCityCodes] = [codes("regional"), codes("director")];
    return {
      uid: subject.id,
      displayName: subject.fullName,
      hasRegionalAssignment: regionalCityCodes.length > 0,
      regionalCityCodes,
      hasRegionalDirectorAssignment: regionalDirectorCityCodes.length > 0,
      regionalDirectorCityCodes,
    };
  });
}

function notAssigned(): Refusal {
  return new Refusal(409, "Города не назначены. Руководителя региона называют в настройках города.", {
    code: "REGIONAL_NOT_ASSIGNED",
  });
}

/** The manager whom the call names by `view_uid`; the caller when it names nobody. */
function askedManager({ world, account, input }: Call): Account {
  const uid = asText(input.view_uid);
  if (!uid || uid === String(account.id)) return account;
  demand(choosesManager(account), "Нет доступа к чужому региону");
  const manager = world.accounts.find(({ id }) => String(id) === uid);
  if (!manager) throw new Refusal(404, "Руководитель не найден");
  return manager;
}

/** Whether any city may ever have brought them something: their own, or one that the caller sees. */
function hasEverEarned({ world, account }: Call, subject: Account): boolean {
  return world.cities.some((city) => (subject === account || seesCity(account, city)) && mayHaveEarned(subject, city));
}

/** Those who hold no city any more and may still be owed for earlier days. Their regions are empty. */
export function formerManagers(call: Call): Region[] {
  return call.world.accounts
    .filter((account) => !account.employeeId && hasEverEarned(call, account))
    .map((account) => regionOf(call, account))
    .filter(({ cities }) => !cities.length);
}

/**
 * For the month. Whoever may choose and has no region of their own gets the first manager's. All cities of a manager may
 * have been archived or have changed hands: what these have brought is still theirs to see.
 */
export function monthRegion(call: Call): Region {
  const asked = regionOf(call, askedManager(call));
  if (asked.cities.length) return asked;
  const mayChoose = asked.subject === call.account && choosesManager(call.account);
  const [first] = mayChoose ? [...managers(call), ...formerManagers(call)] : [];
  if (first) return first;
  if (!hasEverEarned(call, asked.subject)) throw notAssigned();
  return asked;
}

/** For the running day: without a subject, every city that the caller sees. */
export function dayRegion(call: Call, role: RegionalRole): { subject?: Account; cities: City[] } {
  const { world, account, input } = call;
  if (input.view_uid === "all") {
    demand(choosesManager(account), "Нет доступа ко всей сети");
    return { cities: visibleCities(world, account) };
  }
  const region = regionOf(call, askedManager(call));
  if (!region.cities.length) {
    if (region.subject !== account || !choosesManager(account)) throw notAssigned();
    throw new Refusal(409, "Выбери руководителя", { code: "REGIONAL_SELECTION_REQUIRED" });
  }
  return { ...region, cities: heldBy(region.cities, region.subject, role) };
}
