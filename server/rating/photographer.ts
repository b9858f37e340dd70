// What a photographer's closed days show, each component from 0 to 100. Pure.
import { sumOf } from "../../lib/domain/money";
import type { PersonDay } from "../pay/day-people";
import { type PersonFigures, totalOf } from "../pay/payout";
import { takingsPerHour } from "../team/figures";
import { type Measure, meanOf, NEUTRAL } from "./score";

/** What the city's people do in the period. */
interface CityNorm {
  perHour: number | null;
  workdays: number;
}

const DAYS_FOR_STEADINESS = 3;
const DAYS_FOR_GROWTH = 4;
const BEST_STARS = 5;

export const isPlanned = ({ plan }: PersonDay) => plan > 0;
export const isTimed = ({ minutes, timedRevenue, revenue }: PersonDay) => minutes > 0 && timedRevenue === revenue;
const perShift = ({ revenue, shifts }: PersonDay) => revenue / shifts;

export function shiftsWhere(days: readonly PersonDay[], fits: (day: PersonDay) => boolean): number {
  return sumOf(days.filter(fits), ({ shifts }) => shifts);
}

/** Neutral at par, and a point for each per cent above or below it. */
function against(value: number | null, par: number | null): number | null {
  return value === null || !par ? null : NEUTRAL + (value / par - 1) * 100;
}

/** One great day does not make up for the missed ones. */
export function planScore(days: readonly { revenue: number; plan: number }[]): number | null {
  return meanOf(days.filter(({ plan }) => plan > 0).map(({ revenue, plan }) => Math.min(100, (revenue * 100) / plan)));
}

function reliability(days: readonly PersonDay[], norm: CityNorm): number | null {
  const regularity = Math.min(1, days.length / norm.workdays);
  return meanOf([regularity * 100, (days.filter(isTimed).length * 100) / days.length]);
}

function steadiness(days: readonly PersonDay[]): number | null {
  const takings = days.map(perShift);
  const usual = meanOf(takings);
  if (days.length < DAYS_FOR_STEADINESS || !usual) return null;
  const spread = Math.sqrt(meanOf(takings.map((sum) => (sum - usual) ** 2)) ?? 0);
  return Math.max(0, 100 - (spread * 100) / usual);
}

function quality(days: readonly PersonDay[], total: PersonFigures, stars: number | null): Measure {
  const { cleanChecks, checkCount, voidedChecks } = total;
  const steady = steadiness(days);
  const clean = checkCount > 0 ? (cleanChecks * 100) / (checkCount + voidedChecks) : null;
  const parts = [steady, clean, stars && (stars * 100) / BEST_STARS].filter((part) => part !== null);
  const metricLabel = stars ? "Качество продаж и фото" : "Стабильность и качество продаж";
  const details = { metricLabel, photographicQualityAvailable: stars !== null };
  return { score: steady === null ? null : meanOf(parts), details };
}

/** The later half of the days against the earlier. */
function growth(days: readonly PersonDay[]): number | null {
  if (days.length < DAYS_FOR_GROWTH) return null;
  const [takings, half] = [days.map(perShift), Math.floor(days.length / 2)];
  return against(meanOf(takings.slice(-half)), meanOf(takings.slice(0, half)));
}

/** `days` are those with a shift, oldest first; `stars` is the mean of the photos' ratings. */
export function photographerMeasures(days: readonly PersonDay[], norm: CityNorm, stars: number | null) {
  const total = totalOf(days);
  return {
    plan: { score: planScore(days), details: { closedDays: days.length } },
    reliability: { score: reliability(days, norm) },
    efficiency: { score: against(takingsPerHour(total), norm.perHour) },
    quality: quality(days, total, stars),
    growth: { score: growth(days) },
  } satisfies Record<string, Measure>;
}
