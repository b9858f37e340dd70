// What the running day has brought a photographer. The pay is `shiftPay`'s, as on the manager's card.

import type { PortalEarningsLive } from "../../../contracts/portal-today";
import { addMonthsIso, payrollRange } from "../../../lib/domain/calendar";
import { addDaysIso } from "../../../lib/domain/dates";
import { sumOf } from "../../../lib/domain/money";
import { planPercent } from "../../../lib/domain/plan-percent";
import { ptopRange } from "../../../lib/domain/top-periods";
import { challengesOf, moneyDuelOf } from "../../arena/records";
import { personalPlan } from "../../day-plan/personal-plan";
import { rankProgress } from "../../gamification/ranks";
import type { Employee } from "../../ground/world";
import { totalOf } from "../../pay/payout";
import { daysInEveryCity, otherCitiesOf, peopleOn } from "../../pay/people";
import { payoutsTo } from "../../payroll/records";
import { shiftPay, shiftPercent } from "../../workday/finance";
import { levelOn } from "../../workday/first-shift";
import type { Day } from "../../workday/records";
import { ownShifts, presentShift, receiptAudio } from "../own-day";
import { bonusesWithin, otherPayOf } from "../own-pay";

/** The receipt sounds refuse a longer feed. */
const SOUNDED_CHECKS = 5;

/** Yesterday may not be closed yet, and its takings are a record all the same. */
function recordProgress({ city, date }: Day, employee: Employee, takings: number) {
  const earlier = daysInEveryCity({ city, employee }, ptopRange("all", addDaysIso(date, -1)), { withOpenDays: true });
  const best = Math.max(0, ...earlier.map(({ revenue }) => revenue));
  return { bestShiftRevenue: best, isRecord: best > 0 && takings > best, toRecord: Math.max(0, best - takings) };
}

function planProgress(takings: number, plan: number) {
  if (!plan) return {};
  return { planTarget: plan, planPct: planPercent(takings, plan), planLeft: Math.max(0, plan - takings) };
}

/** All that the date is worth, counted as statistics and payroll count it once the day is closed. */
function payOf({ city, date }: Day, employee: Employee): PortalEarningsLive["pay"] {
  const period = { from: date, to: date };
  const own = totalOf(daysInEveryCity({ city, employee }, period, { withOpenDays: true }));
  const bonuses = bonusesWithin({ city, employee }, period)({ date, bonus: own.bonus });
  return { total: own.payout, addon: own.addonSalary, ...otherPayOf(own), bonuses };
}

function duelOf({ city, date }: Day, { id }: Employee, change: number): PortalEarningsLive["duel"] {
  const duel = moneyDuelOf(city, date, id) ?? challengesOf(city, date, id)[0];
  const own = duel?.sides.find(({ key }) => key === id);
  const isChallenge = duel?.status === "pending";
  // Nothing is staked by one's own challenge until the other has agreed.
  if (!duel || !own || (isChallenge && own.confirmed)) return undefined;
  return {
    rivals: duel.sides.filter((side) => side !== own).map(({ name }) => name),
    stake: own.stake ?? duel.conditions.stakeAmount,
    ...(isChallenge && { isChallenge }),
    ...(duel.status === "settled" && { change }),
  };
}

/** The last month's end is paid in this one. */
function settledOf({ city, date }: Day, employee: Employee): PortalEarningsLive["settled"] {
  const [last, month] = [addMonthsIso(date.slice(0, 7), -1), date.slice(0, 7)];
  const period = { from: payrollRange(last, "month").from, to: payrollRange(month, "month").to };
  const payouts = [city, ...otherCitiesOf(city, employee.id)].flatMap((each) =>
    [last, month].flatMap((paidFor) => payoutsTo(each, employee.fullName, paidFor)),
  );
  return { earned: totalOf(daysInEveryCity({ city, employee }, period)).payout, payouts: payouts.length };
}

export function earningsLive(day: Day, employee: Employee) {
  const shifts = ownShifts(day, employee);
  const pay = shifts.map((shift) => shiftPay(day, shift));
  const takings = sumOf(shifts, ({ fields }) => fields.revenue);
  const plan = sumOf(shifts, ({ fields }) => fields.plan);
  const rate = { salary: sumOf(pay, ({ salary }) => salary), trainee: sumOf(pay, ({ trainer }) => trainer) };
  const running = presentShift(day, shifts);
  const duels = peopleOn(day.city, day.date).find(({ employeeId }) => employeeId === employee.id)?.duelAdjustment ?? 0;
  const ranks = rankProgress(day.city, takings);
  const figures: PortalEarningsLive = {
    date: day.date,
    earnedToday: rate.salary + rate.trainee + duels,
    pay: payOf(day, employee),
    duel: duelOf(day, employee, duels),
    shiftRevenue: takings,
    level: running?.fields.level_code ?? levelOn(day.city.world, employee, day.date),
    rate: { ...rate, percent: running && shiftPercent(day, running) },
    progress: { ...recordProgress(day, employee, takings), ...planProgress(takings, plan) },
    rank: ranks.current,
    rankProgress: ranks,
    personalPlan: personalPlan(day, employee.id, shifts),
    settled: settledOf(day, employee),
  };
  return { ok: true as const, ...figures, receiptAudio: receiptAudio(day, employee, SOUNDED_CHECKS) };
}
