// What a change of somebody's role and cities does. Every form that offers one says it before it saves.
import type { AccessChange, AccountAccess } from "../../contracts/account-access";
import type { CityRecord } from "../../contracts/city";
import { asNumber, asText } from "../parse";
import { isAccountRole } from "./account-roles";
import { cityTitleOrCode } from "./city";
import { leftBehind } from "./duties";

export type AccessChoice = Pick<AccessChange, "role" | "cities">;

export const SHUTS_OUT =
  "Городов не останется: аккаунт закроется, и его сеансы завершатся на всех устройствах. Любой город откроет его снова.";

const textsIn = (value: unknown) => (Array.isArray(value) ? value.map(asText) : []);

export function parseAccountAccess(item: Record<string, unknown>): AccountAccess {
  return {
    accountKey: asText(item.accountKey),
    full_name: asText(item.full_name) || asText(item.login),
    login: asText(item.login),
    role: isAccountRole(item.role) ? item.role : "manager",
    cities: textsIn(item.cities),
    otherCities: asNumber(item.otherCities),
    allCities: item.allCities === true,
    // A save would replace a role that this page does not know. Of a photographer only the sign-in may be set.
    protected: item.protected !== false || !isAccountRole(item.role) || item.role === "photographer",
    accessRevision: asNumber(item.accessRevision),
    leads: textsIn(item.leads),
    earnsIn: textsIn(item.earnsIn),
    isClosed: item.isClosed === true,
  };
}

export const seesAllCities = ({ allCities, role: had }: AccountAccess, role: AccessChoice["role"]) =>
  role === "observer" || (allCities && role === had);

/** Nothing is left to work with: the person has gone. */
export const shutsOut = (account: AccountAccess, { role, cities }: AccessChoice) =>
  !cities.length && !account.otherCities && !seesAllCities(account, role);

export function dutiesLeft(known: readonly CityRecord[], account: AccountAccess, choice: AccessChoice): string[] {
  const { role, cities } = choice;
  const titles = (codes: string[] = []) => codes.map((code) => cityTitleOrCode(known, code));
  const mayLead = role !== "recruiter" && role !== "observer";
  return leftBehind({
    leads: titles(account.leads?.filter((code) => !mayLead || !cities.includes(code))),
    earnsIn: titles(account.earnsIn?.filter((code) => role !== account.role || !cities.includes(code))),
  });
}
