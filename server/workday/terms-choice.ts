// Whoever closes a day after the city's terms have changed, or opens it again, says whether it is paid by the new ones.
import type { RegionalRole } from "../../contracts/network-today";
import type { TermsChange } from "../../contracts/workday-api";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { leaderPay } from "../../lib/domain/day-money";
import { holderKept, REGIONAL_ROLES } from "../cities/holders";
import { effectiveShares, presentTerms } from "../cities/shares";
import { Refusal } from "../ground/http";
import type { Actor, City, Terms } from "../ground/world";
import { markOn } from "../leaders/salary";
import { termsOf } from "../pay/terms";
import { wasMonthClosed } from "../summary/money-guard";
import { businessDate } from "./days";
import { financeOf } from "./finance";
import type { Day } from "./records";
import type { LoggedDay } from "./trails";

const ROLES = ["admin", ...REGIONAL_ROLES] as const;

interface Earner {
  id?: number;
  name: string;
}

interface Decision<Decided> {
  terms: Decided;
  chosen?: LoggedDay["payTerms"];
}

function earnerOf(city: City, { leader, holders }: Terms, role: (typeof ROLES)[number]): Earner {
  if (role === "admin")
    return { id: leader?.id, name: city.world.accounts.find(({ id }) => id === leader?.id)?.fullName ?? "" };
  const { username, account } = holderKept(city, holders?.[role] ?? { username: "" });
  return { id: account?.id, name: account?.fullName ?? (username && `@${username}`) };
}

/** Nobody sets their own share: for whoever earns one, the day's shares and people stay, and only its rates can be new. */
function earnsShare({ id }: Actor, city: City, terms: Terms): boolean {
  return ROLES.some((role) => earnerOf(city, terms, role).id === id);
}

/** Only what changes a sum or a person of this day: a new rate for trainees matters only if a trainee worked. */
function changesOf(day: Day, was: Terms, now: Terms): TermsChange[] {
  const [before, after] = [was, now].map((closedWith) => financeOf({ ...day, closedWith }));
  if (!before || !after) return [];
  const pay = (["photoSalary", "traineeSalary"] as const).map((what) => ({
    what,
    was: before[what],
    now: after[what],
  }));
  const shares = ROLES.map((what) => {
    const [from, to] = [was, now].map((terms) => earnerOf(day.city, terms, what).name);
    const sums = { what, was: leaderPay(before, what), now: leaderPay(after, what) };
    return sums.now && from !== to ? { ...sums, from, to } : sums;
  });
  return [...pay, ...shares].filter((change) => change.was !== change.now || "to" in change);
}

function demandChoice(changes: TermsChange[]): void {
  if (!changes.length) return;
  const message = "После этого дня изменились ставки, доли или руководители города";
  throw new Refusal(409, message, { code: "WORK_DAY_TERMS_CHANGED", changes });
}

/**
 * For a day that is closed on a later date. Its leader stays who led the city that day. But new rates and shares may have been
 * entered because that day's were wrong, so whoever closes it can choose them.
 */
export function termsToClose(closer: Actor, day: Day, choice: unknown): Decision<Terms> {
  const { city, date, keptTerms } = day;
  const terms = termsOf(day);
  if (keptTerms || wasMonthClosed(city, date)) return { terms };
  const isEarner = earnsShare(closer, city, terms);
  const shares = isEarner ? terms.shares : effectiveShares(city);
  const present = { ...terms, shares, salaryRates: city.salaryRates };
  if (choice === "ask") demandChoice(changesOf(day, terms, present));
  if (choice === "present") return { terms: present, chosen: isEarner ? "rates" : "present" };
  return choice === "agreed" ? { terms, chosen: choice } : { terms };
}

/** The city's present terms. Whoever has already been paid for the day stays the one who earns that share. */
function presentTermsFor({ city, date, payments }: Day, was: Terms): Terms {
  const present = presentTerms(city);
  const holder = (role: RegionalRole) =>
    (payments[role].markedAmount === undefined ? present : was).holders?.[role] ?? { username: "" };
  return {
    ...present,
    leader: markOn(city, date) ? was.leader : present.leader,
    holders: { regional: holder("regional"), director: holder("director") },
  };
}

/**
 * The terms that a day keeps when it is opened again. None for the running day, which goes by the city's present ones, unless
 * that would give whoever opens it another share.
 */
export function termsToKeep(opener: Actor, day: Day, closedWith: Terms, choice: unknown): Decision<Terms | undefined> {
  const { city, date } = day;
  if (wasMonthClosed(city, date)) return { terms: closedWith };
  if (choice === "agreed") return { terms: closedWith, chosen: choice };
  const was = termsOf(day);
  const isEarner = [was, presentTerms(city)].some((terms) => earnsShare(opener, city, terms));
  const cityTerms = presentTermsFor(day, was);
  const present = isEarner ? { ...was, salaryRates: city.salaryRates } : cityTerms;
  if (choice === "ask") demandChoice(changesOf(day, was, termsOf({ city, date, keptTerms: present })));
  const followsCity = date >= businessDate(city) && isCanonicallyEqual(present, cityTerms);
  const terms = choice === "ask" ? closedWith : present;
  return {
    terms: followsCity ? undefined : terms,
    chosen: choice === "present" ? (isEarner ? "rates" : choice) : undefined,
  };
}

/** Whether a day that was opened again is paid by the present terms instead of those with which it was closed. */
export function isPaidAnew(day: Day): boolean {
  return !day.keptTerms || isCanonicallyEqual(day.keptTerms, presentTermsFor(day, day.keptTerms));
}
