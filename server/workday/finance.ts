// A day's money. Every screen, export and report reads `financeOf` and computes nothing again.
import type { AddonSaleLine, AddonTotals } from "../../contracts/addons";
import type { MoneyFigures } from "../../contracts/summary";
import type { WorkDayFinance } from "../../contracts/workday-api";
import { divideDay } from "../../lib/domain/day-money";
import { CODE_TO_LEVEL } from "../../lib/domain/levels";
import { sumOf } from "../../lib/domain/money";
import { commissionMinor, referralBonus, salaryRate, shiftSalary, trainerShare } from "../../lib/domain/salary";
import { termsSince } from "../cities/handovers";
import { effectiveShares } from "../cities/shares";
import { type Booked, bookedOn } from "../expenses/records";
import type { City, Terms } from "../ground/world";
import { activeChecks, agreedTerms, type Day, liveShifts, postedSales, type Shift, type SoldLine } from "./records";

type ShiftFigure =
  | "baseSum"
  | "addonSales"
  | "addonSalary"
  | "addonCost"
  | "exits"
  | "basePhotoSalary"
  | "traineeSalary"
  | "referralBonus"
  | "bonus";

/** All that a period needs of a day, small enough to be kept in its place. */
export interface DayWork extends Pick<Day, "city" | "date" | "plan" | "payments" | "closedWith" | "keptTerms"> {
  isClosed: boolean;
  shares: City["shares"];
  ofShifts: Pick<MoneyFigures, ShiftFigure>;
  obzvon: number;
  checkCount: number;
  /** The problems named in the day's report. */
  comment: string;
}

export interface DayMoney extends MoneyFigures {
  date: string;
  regionalDirectorEnabled: boolean;
}

export type PaidDay = Pick<Day, "city" | "date" | "closedWith" | "keptTerms">;

/** The shares and rates of `termsOn`. A duel's result is reckoned by them before it can say who is paid, so they ask no duel. */
export function ratesOf(day: PaidDay): Pick<Terms, "shares" | "salaryRates"> {
  const { city, date } = day;
  const then = agreedTerms(day) ?? termsSince(city, date)[0];
  const { shares = effectiveShares(city), salaryRates = city.salaryRates } = then ?? {};
  return { shares, salaryRates };
}

/** Each payment is rounded by itself: it goes to one person in whole units. */
export function shiftPay(day: PaidDay, shift: Shift) {
  const { salaryRates } = ratesOf(day);
  const { level_code, revenue, bonus, employee_id, referral_enabled, referrer_employee_id } = shift.fields;
  const trainer = shift.fields.trainee_employee_id || shift.fields.trainee_name;
  const level = CODE_TO_LEVEL[level_code] ?? "";
  return {
    salary: Math.round(shiftSalary(level, revenue, salaryRates)),
    commission: sumOf(soldLinesOf(shift), commissionMinor) / 100,
    bonus,
    trainer: Math.round(trainerShare({ status: level, trainer }, revenue, salaryRates)),
    referral: referralBonus({ status: level, employee_id, referral_enabled, referrer_employee_id }, revenue),
  };
}

/** Of its takings as they are by now. */
export function shiftPercent(day: PaidDay, { fields }: Shift): number {
  const rate = salaryRate(CODE_TO_LEVEL[fields.level_code] ?? "", fields.revenue, ratesOf(day).salaryRates);
  return Math.round(rate * 1000) / 10;
}

export function soldLinesOf(shift: Shift): SoldLine[] {
  return shift.sales.length ? postedSales(shift).flatMap((sale) => sale.lines) : [];
}

export function lineTotals(lines: readonly AddonSaleLine[]): Required<AddonTotals> {
  const gross = sumOf(lines, (line) => line.line_total_minor);
  const commission = sumOf(lines, commissionMinor);
  return { gross_minor: gross, commission_minor: commission, company_minor: gross - commission };
}

export function addonTotals(shifts: readonly Shift[]): Required<AddonTotals> {
  return lineTotals(shifts.flatMap(soldLinesOf));
}

export function workOf(day: Day): DayWork {
  const { city, date, plan, payments, closedWith, keptTerms } = day;
  const shifts = liveShifts(day);
  const pay = shifts.map((shift) => shiftPay(day, shift));
  const lines = shifts.flatMap(soldLinesOf);
  return {
    city,
    date,
    plan,
    payments,
    closedWith,
    keptTerms,
    isClosed: closedWith !== undefined,
    shares: ratesOf(day).shares,
    ofShifts: {
      baseSum: sumOf(shifts, ({ fields }) => fields.revenue),
      addonSales: Math.round(sumOf(lines, (line) => line.line_total_minor) / 100),
      addonSalary: sumOf(pay, ({ commission }) => commission),
      addonCost: Math.round(sumOf(lines, (line) => line.unit_cost_minor * line.quantity) / 100),
      exits: shifts.length,
      basePhotoSalary: sumOf(pay, ({ salary }) => salary),
      traineeSalary: sumOf(pay, ({ trainer }) => trainer),
      referralBonus: sumOf(pay, ({ referral }) => referral),
      bonus: sumOf(pay, ({ bonus }) => bonus),
    },
    obzvon: sumOf(shifts, ({ fields }) => fields.obzvon),
    checkCount: activeChecks(day).length,
    comment: day.report?.issues ?? "",
  };
}

/** The books are read anew on every call: an expense also changes the money of a closed day. */
export function financeOf(day: Day | DayWork, booked: Booked = bookedOn(day.city, day.date)): DayMoney {
  const { date, shares, ofShifts } = "ofShifts" in day ? day : workOf(day);
  const money = {
    sum: ofShifts.baseSum + ofShifts.addonSales,
    ...ofShifts,
    addonCompany: ofShifts.addonSales - ofShifts.addonSalary,
    photoSalary: ofShifts.basePhotoSalary + ofShifts.addonSalary,
    ...booked,
  };
  return { date, ...money, ...divideDay(money, shares), regionalDirectorEnabled: shares.regionalDirector > 0 };
}

/** `financeOf` under the workday's names. */
export function workDayFinance(day: Day): WorkDayFinance {
  const work = workOf(day);
  const { sum, baseSum, addonSales, basePhotoSalary, addonCost, exits, ...sameName } = financeOf(work);
  return {
    ...sameName,
    sum: baseSum,
    oborot: sum,
    addonGross: addonSales,
    adminPct: work.shares.admin,
    regionalPct: work.shares.regional,
    regionalDirectorPct: work.shares.regionalDirector,
  };
}
