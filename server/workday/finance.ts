import type { AddonSaleLine, AddonTotals } from "../../contracts/addons";
import type { WorkDayFinance } from "../../contracts/workday-api";
import { CODE_TO_LEVEL } from "../../lib/domain/levels";
import { sumOf } from "../../lib/domain/money";
import { referralBonus, shiftSalary, trainerShare } from "../../lib/domain/salary";
import { effectiveShares } from "../cities/shares";
import type { City } from "../ground/world";
import { type Day, liveShifts, postedSales, type Shift } from "./records";

/** Each payment is rounded by itself: it goes to one person in whole units. */
export function shiftPay({ salaryRates }: City, { fields }: Shift) {
  const level = CODE_TO_LEVEL[fields.level_code] ?? "";
  return {
    salary: Math.round(shiftSalary(level, fields.revenue, salaryRates)),
    trainer: Math.round(trainerShare(level, fields.revenue, salaryRates)),
    referral: referralBonus({ ...fields, status: level }, fields.revenue),
  };
}

export function lineTotals(lines: readonly AddonSaleLine[]): Required<AddonTotals> {
  const gross = sumOf(lines, (line) => line.line_total_minor);
  const commission = sumOf(lines, (line) => Math.round((line.line_total_minor * line.commission_pct) / 100));
  return { gross_minor: gross, commission_minor: commission, company_minor: gross - commission };
}

export function addonTotals(shifts: readonly Shift[]): Required<AddonTotals> {
  return lineTotals(shifts.flatMap(postedSales).flatMap((sale) => sale.lines));
}

export function financeOf(day: Day): WorkDayFinance {
  const shifts = liveShifts(day);
  const pay = shifts.map((shift) => shiftPay(day.city, shift));
  const sum = sumOf(shifts, ({ fields }) => fields.revenue);
  const costs = {
    photoSalary: sumOf(pay, ({ salary }) => salary),
    traineeSalary: sumOf(pay, ({ trainer }) => trainer),
    referralBonus: sumOf(pay, ({ referral }) => referral),
    bonus: sumOf(shifts, ({ fields }) => fields.bonus),
  };
  const addons = addonTotals(shifts);
  const addonGross = Math.round(addons.gross_minor / 100);
  const addonSalary = Math.round(addons.commission_minor / 100);
  const net = sum + addonGross - addonSalary - sumOf(Object.values(costs), (cost) => cost);

  const shares = day.closedWith ?? effectiveShares(day.city);
  // Nobody pays a share of a loss.
  const shareOf = (fraction: number) => Math.round(Math.max(0, net) * fraction);
  const adminShare = shareOf(shares.admin);
  const regionalShare = shareOf(shares.regional);
  const regionalDirectorShare = shareOf(shares.regionalDirector);
  return {
    date: day.date,
    sum,
    oborot: sum + addonGross,
    ...costs,
    addonGross,
    addonSalary,
    addonCompany: addonGross - addonSalary,
    net,
    adminPct: shares.admin,
    adminShare,
    regionalPct: shares.regional,
    regionalShare,
    regionalDirectorEnabled: shares.regionalDirector > 0,
    regionalDirectorPct: shares.regionalDirector,
    regionalDirectorShare,
    transfer: net - adminShare - regionalShare - regionalDirectorShare,
  };
}
