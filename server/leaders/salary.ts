// A city leader's salary: the administrator's share of each day, with what the city's duels won or lost.
import type { LeaderSalaryDay } from "../../contracts/director";
import { sumOf } from "../../lib/domain/money";
import { isLive, isOfCities } from "../arena/duel";
import { duelsOn, presentRecipientOn } from "../arena/records";
import { cityRecords } from "../ground/records";
import type { Actor, City } from "../ground/world";
import { cityDuelAdjustment, seededCityDuelPostings } from "../pay/postings";
import { daysBack } from "../seed/history";
import { workOn } from "../summary/periods";
import { openedDay } from "../workday/days";
import { financeOf, workOf } from "../workday/finance";
import { seedDay } from "../workday/seed/days";
import { bookedBySeed, UNSENT_DAYS } from "../workday/seed/past";

/** All that was paid for one day, in whole units. Neither member follows a later change of the day. */
export interface SalaryMark {
  amount: number;
  recipient: Actor;
}

export type Obstacle =
  "day_open" | "active_city_duel_reservation" | "captain_missing" | "negative_salary_reconciliation" | "already_paid";

export interface LeaderDay {
  city: City;
  date: string;
  isClosed: boolean;
  salary: number;
  mark?: SalaryMark;
  /** Below zero when more was paid than the day now gives. */
  outstanding: number;
  recipient?: Actor;
}

/** By date; filled as the days are asked for. */
export const salaryMarksOf = cityRecords(() => new Map<string, SalaryMark | undefined>());

const seededPostings = cityRecords(seededCityDuelPostings);

function seededMark(city: City, date: string): SalaryMark | undefined {
  if (daysBack(city, date) <= UNSENT_DAYS) return undefined;
  const work = openedDay(city, date) ? workOf(seedDay(city, date)) : workOn(city, date);
  const duels = sumOf(seededPostings(city), (posting) => (posting.date === date ? posting.amount : 0));
  const amount = financeOf(work, bookedBySeed(city, date)).adminShare + duels;
  return work.leader && amount > 0 ? { amount, recipient: work.leader } : undefined;
}

function markOn(city: City, date: string): SalaryMark | undefined {
  const marks = salaryMarksOf(city);
  if (!marks.has(date)) marks.set(date, seededMark(city, date));
  return marks.get(date);
}

export function leaderDay(city: City, date: string): LeaderDay {
  const [work, mark] = [workOn(city, date), markOn(city, date)];
  const salary = financeOf(work).adminShare + cityDuelAdjustment(city, { from: date, to: date });
  // A day that was closed while nobody led the city waits for the next leader.
  const recipient = mark?.recipient ?? work.leader ?? presentRecipientOn(city, date);
  return { city, date, isClosed: work.isClosed, salary, mark, outstanding: salary - (mark?.amount ?? 0), recipient };
}

/** Why the day cannot be paid now. */
export function obstacleTo({ city, date, isClosed, outstanding, recipient }: LeaderDay): Obstacle | undefined {
  if (!isClosed) return "day_open";
  if (duelsOn(city, date).some((duel) => isOfCities(duel) && isLive(duel))) return "active_city_duel_reservation";
  if (!recipient) return "captain_missing";
  if (outstanding < 0) return "negative_salary_reconciliation";
  return outstanding ? undefined : "already_paid";
}

export function leaderSalaryDay(day: LeaderDay): LeaderSalaryDay {
  const { date, salary, mark, outstanding, recipient } = day;
  const blockedReason = obstacleTo(day);
  return {
    date,
    salaryMinor: salary * 100,
    paidAmountMinor: (mark?.amount ?? 0) * 100,
    ...(mark && { reconciliationDeltaMinor: outstanding * 100 }),
    canMarkPaid: !blockedReason,
    paid: mark !== undefined,
    leaderName: recipient?.fullName ?? "",
    blockedReason,
  };
}
