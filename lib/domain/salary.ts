import type { ReferredShift, SalaryRates } from "../../contracts/salary";
import { FIRST_DAY_LEVEL } from "./workday-row";

/** What a shift costs. The server pays by these rules; the client shows the same figures in advance. */

const USUAL_BOUNDS = [6000, 12000] as const;
const SENIOR_BOUNDS = [7000, 12000] as const;
const REFERRAL_SHARE = 0.05;
/** As it stands beside the money. */
export const REFERRAL_PERCENT = `${Math.round(REFERRAL_SHARE * 1000) / 10}%`;
const MINUTES_PER_DAY = 24 * 60;

/** In use until the city's rates are read, and for every level that they lack. */
export const SALARY_RATES_FALLBACK: SalaryRates = {
  tiers: {
    Н: [0.3, 0.35, 0.4],
    Ш: [0.35, 0.4, 0.45],
    П: [0.25, 0.3, 0.35],
    СП: [0.25, 0.3, 0.35],
    ПРО: [0.45, 0.5, 0.6],
    СШ: [0.4, 0.45, 0.5],
    ИФ: [0.5],
    0: [0.1],
  },
  bounds: {
    Н: USUAL_BOUNDS,
    Ш: USUAL_BOUNDS,
    П: USUAL_BOUNDS,
    СП: USUAL_BOUNDS,
    ПРО: SENIOR_BOUNDS,
    СШ: SENIOR_BOUNDS,
  },
  trainee: 0.1,
};

/** The bracket chooses one rate for the whole takings; a bound itself belongs to the higher bracket. */
export function salaryRate(level: string, takings: number, rates = SALARY_RATES_FALLBACK): number {
  const tiers = rates.tiers[level] ?? SALARY_RATES_FALLBACK.tiers[level] ?? [];
  const [lower, upper] = rates.bounds[level] ?? SALARY_RATES_FALLBACK.bounds[level] ?? USUAL_BOUNDS;
  const bracket = takings < lower ? 0 : takings < upper ? 1 : 2;
  return tiers[Math.min(bracket, tiers.length - 1)] ?? 0;
}

/** 5350 × 0.35 is 1872.4999… in binary, and would be paid as 1872 rather than 1873. */
function partOf(takings: number, rate: number): number {
  return Math.round(takings * rate * 1e6) / 1e6;
}

/** Not rounded: whoever stores or sums salaries rounds each shift's. */
export function shiftSalary(level: string, takings: number, rates = SALARY_RATES_FALLBACK): number {
  return takings > 0 ? partOf(takings, salaryRate(level, takings, rates)) : 0;
}

/** Of a first day's takings. Without a name it would be taken off the day and owed to nobody. Not rounded. */
export function trainerShare(
  { status, trainer }: { status: string; trainer: string },
  takings: number,
  rates = SALARY_RATES_FALLBACK,
): number {
  const isTrained = status === FIRST_DAY_LEVEL && trainer.trim() !== "";
  return isTrained && takings > 0 ? partOf(takings, rates.trainee) : 0;
}

/** Whole units. Nobody earns a referral on their own shift. */
export function referralBonus(shift: ReferredShift, takings: number): number {
  const referrer = String(shift.referrer_employee_id ?? "").trim();
  const photographer = String(shift.employee_id ?? "").trim();
  const earned = shift.status === FIRST_DAY_LEVEL && shift.referral_enabled === true && referrer !== "";
  return earned && referrer !== photographer && takings > 0 ? Math.round(partOf(takings, REFERRAL_SHARE)) : 0;
}

/** Whole units. Nobody pays a share of a loss. */
export function shareOfNet(net: number, fraction: number): number {
  return Math.round(partOf(Math.max(0, net), fraction));
}

/** The photographer's part of one sale line, in minor units. It is paid in whole ones. */
export function commissionMinor(line: { line_total_minor: number; commission_pct: number }): number {
  return Math.round(partOf(line.line_total_minor / 100, line.commission_pct / 100)) * 100;
}

function minutesOf(time: string | null | undefined): number | undefined {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})/.exec(time ?? "") ?? [];
  return hours ? Number(hours) * 60 + Number(minutes) : undefined;
}

/** Hours between two "HH:MM" times; an end before the start is on the next day. 0 while either is missing. */
export function shiftHours(startedAt: string | null | undefined, endedAt: string | null | undefined): number {
  const start = minutesOf(startedAt);
  const end = minutesOf(endedAt);
  if (start === undefined || end === undefined) return 0;
  return (end - start + (end < start ? MINUTES_PER_DAY : 0)) / 60;
}
