// One city on the live board.
import type { CityStatus } from "../../contracts/home";
import type { Figure, LiveBoardCity, LiveBoardCityAnalysis } from "../../contracts/live-board";
import { dottedDate } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { planReached } from "../../lib/domain/verdicts";
import { businessMinute, cityTime } from "../workday/days";
import { shiftPay } from "../workday/finance";
import { activeChecks, liveShifts, type Shift } from "../workday/records";
import type { CityDay } from "./city-day";
import { hoursLeft } from "./pace";

const FEED_LENGTH = 10;
/**
 * The live board picks its risk cities by the word "risk", so that value can't be changed here
 * alone.
 */
const RISK_LEVELS: Record<CityStatus, string> = { ontrack: "ok", behind: "watch", atrisk: "risk" };
/** In per cent: of the people on shift, and of the takings. */
const USUAL_BEGINNERS = 30;
/**
 * Only what lies above this share adds to the score: pay at 40 per cent has an excess of 5.
 */
const USUAL_PAY = 35;

/**
 * Required makes every optional field of the contract compulsory, so a field added there has to be
 * filled in by liveCity too.
 */
export type LiveCity = Required<LiveBoardCity>;

/**
 * Rounds to a whole number. Nothing to divide among gives null, not zero, so that "no figure"
 * stays apart from a real 0.
 */
export function share(amount: number, among: number): Figure {
  return among > 0 ? Math.round(amount / among) : null;
}

/**
 * Multiplies before share rounds, so 1 of 3 gives 33. A whole of zero or less gives null.
 */
export function percent(part: number, whole: number): Figure {
  return share(part * 100, whole);
}

function atLevel(shifts: readonly Shift[], ...levels: string[]): number {
  return shifts.filter(({ fields }) => levels.includes(fields.level_code)).length;
}

/** So far: an end that is still ahead does not count yet. */
function hoursWorked({ fields }: Shift, minute: number): number {
  // Without a start time there is nothing to measure from, so the shift adds no hours.
  if (!fields.start_time) return 0;
  // A shift from minute 120 to minute 600 counts 3 hours at minute 300 and stays at 8 hours from
  // minute 600 on. An open end runs up to now.
  const until = fields.end_time ? Math.min(minute, businessMinute(fields.end_time)) : minute;
  // A shift that has yet to begin would come out negative, hence the floor at 0.
  return Math.max(0, until - businessMinute(fields.start_time)) / 60;
}

/** Every ten points of per cent on the wrong side of the usual count as one; the weightiest reason is first. */
function efficiencyOf({ status, forecast, plan }: CityDay, beginners: Figure, pay: Figure) {
  // A forecast at 80 per cent of plan, 50 per cent beginners and pay at 40 per cent give excesses
  // of 20, 20 and 5, and so a score of 4.5. A day without a status isn't held against its plan,
  // and a missing per cent counts as nothing in excess.
  const findings = [
    { excess: status ? 100 - (percent(forecast ?? 0, plan) ?? 100) : 0, reason: "прогноз ниже плана" },
    { excess: (beginners ?? 0) - USUAL_BEGINNERS, reason: "много новичков на выходах" },
    { excess: (pay ?? 0) - USUAL_PAY, reason: "высокая доля ЗП" },
  ].filter(({ excess }) => excess > 0);
  // A null share of beginners makes the score null, and largestFirst then leaves the city out of
  // the ranking.
  return {
    efficiency_score: beginners === null ? null : sumOf(findings, ({ excess }) => excess) / 10,
    efficiency_reasons: findings.sort((first, second) => second.excess - first.excess).map(({ reason }) => reason),
  };
}

function analysisOf(cityDay: CityDay, checked: number): LiveBoardCityAnalysis {
  const { day, date, money, exits, minute } = cityDay;
  // Revenue in the analysis is the base sum of the day's finance, whereas liveCity reports the
  // revenue of CityDay as fact.
  const revenue = money.baseSum;
  const shifts = liveShifts(day);
  const hours = sumOf(shifts, (shift) => hoursWorked(shift, minute));
  const salary = money.photoSalary + money.traineeSalary;
  // Beginners are the shifts at the codes P and N. Their share is taken of the day's exits, so it
  // is null when there are none.
  const beginners = atLevel(shifts, "P", "N");
  const [beginnersPercent, salaryPercent] = [percent(beginners, exits), percent(salary, revenue)];
  const pay = shifts.map((shift) => shiftPay(day, shift));
  // The zeros inside Math.max keep the two maxima at 0 when there is no shift. data_lag is
  // positive when the checks add up to more than the base sum.
  return {
    has_data: exits > 0,
    date: dottedDate(date),
    analysis_sum: revenue,
    live_sum: checked,
    cash: money.net,
    cash_percent: percent(money.net, revenue),
    salary_total: salary,
    intern_salary: money.traineeSalary,
    salary_percent: salaryPercent,
    exits,
    hours: Math.round(hours * 10) / 10,
    sum_per_hour: share(revenue, hours),
    avg_per_exit: share(revenue, exits),
    cash_per_exit: share(money.net, exits),
    max_collection: Math.max(0, ...shifts.map(({ fields }) => fields.revenue)),
    max_salary: Math.max(0, ...pay.map(({ salary, commission }) => salary + commission)),
    data_lag: checked - revenue,
    data_lag_percent: percent(checked - revenue, revenue),
    risk_status_count: beginners,
    risk_status_percent: beginnersPercent,
    ...efficiencyOf(cityDay, beginnersPercent, salaryPercent),
  };
}

/** Somebody with two shifts is one person. */
export function peopleAmong(shifts: readonly Shift[]): number {
  // A person is known by employee_id, or else by the trimmed name, or else by the shift's own id.
  // Two shifts with one employee_id make one person, while two shifts with neither id nor name
  // make two.
  return new Set(shifts.map(({ id, fields }) => fields.employee_id || fields.employee_name.trim() || id)).size;
}

export function peopleOut({ day }: CityDay): number {
  return peopleAmong(liveShifts(day));
}

/**
 * Turns one city's day into its card. The checks, put in order of time, give the first and last
 * check, the pace and the feed; the analysis gets their sum so that it can set it against the
 * finance figures.
 */
export function liveCity(cityDay: CityDay): LiveCity {
  const { city, date, day, revenue, plan, exits, minute, forecast, status } = cityDay;
  const shifts = liveShifts(day);
  // A check that was entered late by hand stands at its own time.
  const checks = activeChecks(day).sort((first, second) => businessMinute(first.time) - businessMinute(second.time));
  const [first, last] = [checks[0], checks.at(-1)];
  // Sorts a copy, because the feed below needs checks to stay in order of time. Of equal amounts
  // the earlier check wins.
  const [largest] = [...checks].sort((one, other) => other.amount - one.amount);
  const checked = sumOf(checks, ({ amount }) => amount);
  // At least an hour, or the day's first check would make a record pace.
  const hours = Math.max(1, first ? (minute - businessMinute(first.time)) / 60 : 0);
  // Takings above the plan leave a gap of 0, never a negative one.
  const gap = Math.max(0, plan - revenue);
  // Rates divide by the hours since the first check: 5 000 over 2.5 hours is 2 000 an hour.
  // needed_per_hour is null without a plan and 0 once the plan is reached; otherwise it spreads
  // the gap over the hours left, and is null again when none are left. The feed holds the latest
  // checks, newest first.
  return {
    key: city.code,
    title: city.title,
    currencyCode: city.currencyCode,
    plan,
    fact: revenue,
    percent: cityDay.percentToPlan,
    gap_to_plan: gap,
    risk_level: status && RISK_LEVELS[status],
    statuses: {
      p: atLevel(shifts, "P"),
      n: atLevel(shifts, "N"),
      sh: atLevel(shifts, "SH"),
      ssh: atLevel(shifts, "SSH"),
      pro: atLevel(shifts, "PRO"),
    },
    exits,
    local_time: cityTime(city.world, city),
    local_date: dottedDate(date),
    last_check: last ? { amount: last.amount, minutes_ago: Math.max(0, minute - businessMinute(last.time)) } : null,
    max_check: largest ? { amount: largest.amount, author: largest.employeeName } : null,
    forecast_total: forecast,
    forecast_percent: forecast === null ? null : planReached(forecast, plan),
    forecast_gap: forecast === null || !plan ? null : forecast - plan,
    sum_per_hour: Math.round(revenue / hours),
    checks_per_hour: Math.round((checks.length / hours) * 10) / 10,
    needed_per_hour: plan ? gap && share(gap, hoursLeft(cityDay, cityDay.usual)) : null,
    check_count: checks.length,
    avg_check: share(checked, checks.length),
    avg_per_person: share(cityDay.money.baseSum, peopleOut(cityDay)),
    analysis: analysisOf(cityDay, checked),
    feed: checks
      .slice(-FEED_LENGTH)
      .reverse()
      .map(({ time, amount, employeeName, source }) => ({ time, amount, author: employeeName, source })),
  };
}
