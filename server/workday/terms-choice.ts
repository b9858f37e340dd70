// Whoever closes a day after the city's terms have changed, or opens it again, says whether it is paid by the new ones.
import type { RegionalRole } from "../../contracts/network-today";
import type { TermsChange } from "../../contracts/workday-api";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { leaderPay } from "../../lib/domain/day-money";
import { holderKept, REGIONAL_ROLES } from "../cities/holders";
import { effectiveShares, presentTerms } from "../cities/shares";
import { Refusal } from "../ground/http";
import type { City, Terms } from "../ground/world";
import { markOn } from "../leaders/salary";
import { termsOf } from "../pay/terms";
import { wasMonthClosed } from "../summary/money-guard";
import { businessDate } from "./days";
import { financeOf } from "./finance";
import type { Day } from "./records";

const ROLES = ["admin", ...REGIONAL_ROLES] as const;

function earnerOf(city: City, { leader, holders }: Terms, role: (typeof ROLES)[number]): string {
  if (role === "admin") return city.world.accounts.find(({ id }) => id === leader?.id)?.fullName ?? "";
  const { username, account } = holderKept(city, holders?.[role] ?? { username: "" });
  return account?.fullName ?? (username && `@${username}`);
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
    const [from, to] = [was, now].map((terms) => earnerOf(day.city, terms, what));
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
export function termsToClose(day: Day, choice: unknown): Terms {
  const { city, date, keptTerms } = day;
  const terms = termsOf(day);
  if (keptTerms || wasMonthClosed(city, date)) return terms;
  const present = { ...terms, shares: effectiveShares(city), salaryRates: city.salaryRates };
  if (choice === "ask") demandChoice(changesOf(day, terms, present));
  return choice === "present" ? present : terms;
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

/** The terms that a day keeps when it is opened again. None for the running day, which always goes by the city's present ones. */
export function termsToKeep(day: Day, closedWith: Terms, choice: unknown): Terms | undefined {
  const { city, date } = day;
  if (choice === "agreed" || wasMonthClosed(city, date)) return closedWith;
  const was = termsOf(day);
  const present = presentTermsFor(day, was);
  if (choice === "ask") demandChoice(changesOf(day, was, termsOf({ city, date, keptTerms: present })));
  if (date >= businessDate(city)) return undefined;
  return choice === "ask" ? closedWith : present;
}

/** Whether a day that was opened again is paid by the present terms instead of those with which it was closed. */
export function isPaidAnew(day: Day): boolean {
  return !day.keptTerms || isCanonicallyEqual(day.keptTerms, presentTermsFor(day, day.keptTerms));
}
