import { type Period, payrollRange } from "../../lib/domain/calendar";
import { addDaysIso, cityWallClockToMs } from "../../lib/domain/dates";
import type { City } from "../ground/world";
import { shareOutDay } from "../pay/day-people";
import { payoutOf } from "../pay/payout";
import { seededDuelPostings } from "../pay/postings";
import { seededDates, seededPeople } from "../seed/history";
import { seedDay } from "../workday/seed/days";
import type { Payout } from "./records";

/** A decade is paid this many days after its end. */
const PAY_DELAY_DAYS = 2;
const DECADE_DAYS = 11;

/** By the seed's own days: one that was corrected since must find the payout as it was. */
function seededPay(city: City, { from, to }: Period): Map<string, number> {
  const isWithin = (date: string) => from <= date && date <= to;
  const days = seededDates(city)
    .filter(isWithin)
    .map((date) => seedDay(city, date));
  const earned = days.flatMap((day) => (day.closedWith ? shareOutDay(day) : []));
  const posted = seededDuelPostings(city).filter(({ date }) => isWithin(date));
  const pay = new Map<string, number>();
  const add = (id: string, amount: number) => pay.set(id, (pay.get(id) ?? 0) + amount);
  for (const row of earned) add(row.employeeId, payoutOf(row));
  for (const { employeeId, amount } of posted) add(employeeId, amount);
  return pay;
}

/** Past decades are paid. Of the latest, a third of the people have an advance and a third nothing yet. */
export function seedPayoutsOfMonth(city: City, month: string): Payout[] {
  const { today, moneyScale } = city.seed;
  return ["1", "2", "3"].flatMap((decade) => {
    const period = payrollRange(month, decade);
    const payDay = addDaysIso(period.to, PAY_DELAY_DAYS);
    if (payDay >= today) return [];
    const isLatest = addDaysIso(payDay, DECADE_DAYS) > today;
    const pay = seededPay(city, period);
    return seededPeople(city).flatMap(({ id: employeeId, fullName: name }, place): Payout[] => {
      const due = pay.get(employeeId) ?? 0;
      const step = 500 * moneyScale;
      const amount = isLatest ? [due, Math.floor(due / 2 / step) * step, 0][place % 3] : due;
      if (!amount || amount < 0) return [];
      const paidAt = cityWallClockToMs(payDay, "12:00", city.timezone) + place * 120_000;
      const facts = { amount, note: amount < due ? "Аванс" : "", paidAt, paidByName: "Виктор Лерант" };
      return [{ id: `${period.from}-${employeeId}`, employeeId, name, ...period, ...facts }];
    });
  });
}
