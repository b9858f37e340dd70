// One day, shared out among its people. Their pay adds up to the day's salaries, bonuses and referrals exactly.
import type { WorkShiftFields } from "../../contracts/workday-api";
import { nameKey } from "../../lib/domain/checks";
import { shiftHours } from "../../lib/domain/salary";
import type { City, Employee } from "../ground/world";
import { hasEnded } from "../workday/days";
import { addonTotals, lineTotals, shiftPay, soldLinesOf } from "../workday/finance";
import { type Day, liveShifts } from "../workday/records";
import { noFigures, type Person, type PersonFigures } from "./payout";

export interface PersonDay extends Person, PersonFigures {
  date: string;
  isClosed: boolean;
}

export function personKey({ employeeId, name }: Person): string {
  return employeeId || `name:${nameKey(name)}`;
}

export function blankPersonDay({ employeeId, name }: Person, date: string, isClosed: boolean): PersonDay {
  return Object.assign(noFigures(), { employeeId, name, date, isClosed });
}

/** By the name on a card: reads over many days compare each typed one with all of them. */
const cardKeys = new Map<string, string>();

function keyOfCard({ fullName }: Employee): string {
  const known = cardKeys.get(fullName);
  if (known === undefined) cardKeys.set(fullName, nameKey(fullName));
  return known ?? nameKey(fullName);
}

/** A name that was typed and never bound belongs to the card of that name, unless there are two. */
export function personNamed(city: City, employeeId: string, typed: string): Person {
  const name = typed.trim();
  if (employeeId || !name) return { employeeId, name };
  const key = nameKey(name);
  const [card, namesake] = city.employees.filter((each) => keyOfCard(each) === key);
  return { employeeId: card && !namesake ? card.id : "", name };
}

/** Whose shift it is; empty for somebody without a card. Nothing may go by the card's id on the shift alone. */
export function employeeIdOf(city: City, { employee_id, employee_name }: WorkShiftFields): string {
  return personNamed(city, employee_id, employee_name).employeeId;
}

/** Without postings and `payout`. A trainer or referrer has a row also without a shift of their own. */
export function shareOutDay(day: Day): PersonDay[] {
  const { city, date, closedWith } = day;
  const rows = new Map<string, PersonDay>();
  function rowOf(employeeId: string, name: string): PersonDay {
    const person = personNamed(city, employeeId, name);
    const row = rows.get(personKey(person)) ?? blankPersonDay(person, date, closedWith !== undefined);
    rows.set(personKey(person), row);
    return row;
  }

  const rowOfShift = new Map<string, PersonDay>();
  let soldMinor = 0;
  for (const shift of liveShifts(day)) {
    const { fields } = shift;
    const pay = shiftPay(day, shift);
    const own = rowOf(fields.employee_id, fields.employee_name);
    rowOfShift.set(shift.id, own);
    own.shifts += 1;
    own.exits = 1;
    const minutes = hasEnded(day, shift) ? Math.round(shiftHours(fields.start_time, fields.end_time) * 60) : 0;
    own.minutes += minutes;
    if (minutes > 0) own.timedRevenue += fields.revenue;
    own.revenue += fields.revenue;
    own.plan += fields.plan;
    own.salary += pay.salary;
    own.addonSalary += pay.commission;
    own.bonus += pay.bonus;
    // The running total is what is rounded, so that sales with kopecks still add up to the day's.
    const soldBefore = Math.round(soldMinor / 100);
    const photos = lineTotals(soldLinesOf(shift).filter(({ category }) => category === "instant_photo"));
    own.instantPhotoSales += Math.round((soldMinor + photos.gross_minor) / 100) - soldBefore;
    own.instantPhotoSalary += photos.commission_minor / 100;
    soldMinor += addonTotals([shift]).gross_minor;
    own.addonSales += Math.round(soldMinor / 100) - soldBefore;

    if (pay.trainer) rowOf(fields.trainee_employee_id, fields.trainee_name).trainee += pay.trainer;
    if (pay.referral) {
      const referrerId = fields.referrer_employee_id ?? "";
      const referrer = city.employees.find(({ id }) => id === referrerId);
      rowOf(referrerId, referrer?.fullName ?? "").referralBonus += pay.referral;
    }
  }
  for (const { shiftId, amount, voided, wasCorrected } of day.checks) {
    const own = rowOfShift.get(shiftId);
    if (own && voided) own.voidedChecks += 1;
    if (!own || voided) continue;
    if (!wasCorrected) own.cleanChecks += 1;
    own.checkCount += 1;
    own.checkSum += amount;
    own.bestCheck = Math.max(own.bestCheck, amount);
  }
  return [...rows.values()];
}
