// Days that nobody has opened are made up again at each read, by the code of today, while the payouts for them lie on the disk. A
// demo can only go on as long as that code makes the same money of its past.
import { sumOf } from "../../../lib/domain/money";
import { sha256Of } from "../../ground/bytes";
import type { City, World } from "../../ground/world";
import { seededDates } from "../../seed/history";
import { openedDay } from "../../workday/days";
import { type DayWork, financeOf, shiftPay, workOf } from "../../workday/finance";
import { seedDay } from "../../workday/seed/days";
import { bookedBySeed } from "../../workday/seed/past";

/** Earlier versions kept these sums instead, of each day that somebody had read. */
export type KeptSums = ReadonlyMap<City, ReadonlyMap<string, Pick<DayWork, "ofShifts">>>;

function moneyOn(city: City, date: string) {
  const day = seedDay(city, date);
  if (!day.closedWith) return [];
  const { transfer, adminShare } = financeOf(day, bookedBySeed(city, date));
  const paid = day.shifts.map((shift) => {
    const { employee_id, trainee_employee_id, referrer_employee_id } = shift.fields;
    const pay = sumOf(Object.values(shiftPay(day, shift)), (part) => part);
    return [employee_id, trainee_employee_id, referrer_employee_id, pay];
  });
  return [[transfer, adminShare, ...Object.values(day.payments).map(({ markedAmount }) => markedAmount), paid]];
}

/** Differs as soon as anybody would have earned another sum. Nothing that people do in the demo changes it. */
export function seededMoney({ cities }: World): string {
  return sha256Of(JSON.stringify(cities.flatMap((city) => seededDates(city).flatMap((date) => moneyOn(city, date)))));
}

/** Whether today's code makes the same ones. */
export function areStillRight(sums: KeptSums): boolean {
  return [...sums].every(([city, days]) =>
    [...days].every(([date, { ofShifts }]) => {
      if (openedDay(city, date)) return true;
      const today: Readonly<Record<string, number>> = workOf(seedDay(city, date)).ofShifts;
      return Object.entries(ofShifts).every(([figure, amount]) => today[figure] === amount);
    }),
  );
}
