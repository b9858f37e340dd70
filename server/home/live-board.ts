// The live board is made at every request, so it is never stale.
import type { LiveBoardReply, LiveBoardRiskItem } from "../../contracts/live-board";
import { towardsPlan } from "../../lib/domain/compared";
import { BUSINESS_DAY_START_HOUR } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { planReached } from "../../lib/domain/verdicts";
import { twoDigits } from "../../lib/text";
import type { Call } from "../ground/call";
import { deliveriesOf } from "../workday/delivery-inbox";
import { type CityDay, networkDayOf } from "./city-day";
import { type LiveCity, liveCity, peopleOut, percent, share } from "./live-city";

/**
 * Any status outside this list makes a telegram delivery count as stuck.
 */
const ON_THEIR_WAY = ["pending", "synced", "resolved"];

/**
 * Only the telegram part is measured, over the deliveries of all the given cities. The other three
 * components are constants.
 */
function healthOf(days: readonly CityDay[]): LiveBoardReply["health"] {
  const stuck = days
    .flatMap(({ city }) => deliveriesOf(city))
    .filter(({ source, status }) => source === "telegram" && !ON_THEIR_WAY.includes(status)).length;
  const telegram = stuck ? { ok: false, error: `Не доставлено чеков: ${stuck}` } : { ok: true };
  return { components: { telegram, sheets: { ok: true }, memory: { ok: true }, snapshot: { ok: true } } };
}

/** The full hour by which every city's last check has usually come, each by its own clock. */
function workdayEnd(days: readonly CityDay[]): string {
  // The leading 0 covers an empty list, for which Math.max alone would give -Infinity.
  const minute = Math.max(0, ...days.map(({ usual }) => usual.lastMinute));
  // The minutes count from the start of the business day. A last check at minute 845 is rounded up
  // to 15 full hours after the start hour, and the remainder by 24 carries an end past midnight
  // over to the next morning. With no usual minute the text is empty.
  return minute ? `${twoDigits((BUSINESS_DAY_START_HOUR + Math.ceil(minute / 60)) % 24)}:00` : "";
}

function riskItem({ key, title, currencyCode, risk_level }: LiveCity): LiveBoardRiskItem {
  return { key, title, currencyCode, risk_level };
}

function largestFirst(cities: readonly LiveCity[], figureOf: (city: LiveCity) => number | null): LiveCity[] {
  // Filtering by the figure itself drops zero as well as null, so a city with no gap or no score
  // isn't listed. The filter also makes a new array, so the sort leaves the caller's order alone.
  return cities.filter(figureOf).sort((first, second) => (figureOf(second) ?? 0) - (figureOf(first) ?? 0));
}

export function liveBoardReply(call: Call): LiveBoardReply {
  // The request's input is replaced by an empty one, so no parameter of the request can move the
  // board to another date or selection.
  const { date, days, counted, currencyCode } = networkDayOf({ ...call, input: {} });
  const cities = days.map(liveCity);
  // Amounts in different currencies can't be added up, so the totals cover only the cities in the
  // network's currency. The cities list and the efficiency ranking still take in the others.
  const own = cities.filter((city) => city.currencyCode === currencyCode);
  const sum = (figureOf: (city: LiveCity) => number) => sumOf(own, figureOf);
  const [total, plan] = [sum((city) => city.fact), sum((city) => city.plan)];
  // Two measures of the same day: checked adds up the checks themselves, takings the base sums of
  // the day's finance. Their difference is returned as economy_data_lag.
  const [checked, salary] = [sum(({ analysis }) => analysis.live_sum), sum(({ analysis }) => analysis.salary_total)];
  const takings = sum(({ analysis }) => analysis.analysis_sum);
  // A working city that is too early in its day to judge would pull the network's forecast down to its takings.
  const isTooEarly = own.some((city) => city.forecast_total === null && city.exits > 0);
  // The network has a forecast only if at least one of its own cities has one and none is too
  // early. A city with neither exits nor forecast doesn't block it and adds 0.
  const isForecast = !isTooEarly && own.some((city) => city.forecast_total !== null);
  const forecast = isForecast ? sum((city) => city.forecast_total ?? 0) : null;
  // Progress against the plan is measured on figures passed through towardsPlan, not on the plain
  // sums. The per cent and the gap of the forecast therefore come from plannedForecast, while
  // forecast itself is the amount shown.
  const planned = (figureOf: (city: LiveCity) => number) => towardsPlan(own, (city) => city.plan, figureOf);
  const plannedForecast = planned((city) => city.forecast_total ?? 0);
  // If no city has an average above nothing, best is undefined and the reply holds null.
  const [best] = largestFirst(own, (city) => city.avg_per_person);
  // Cities in other currencies follow at the end, because their gaps can't be ranked against the
  // rest. The reply then keeps only those at level "risk".
  const byGap = [...largestFirst(own, (city) => city.gap_to_plan), ...cities.filter((city) => !own.includes(city))];
  return {
    businessDate: date,
    currencyCode,
    stale: false,
    age_seconds: 0,
    generated_at_text: cities[0]?.local_time,
    total,
    total_plan: plan,
    total_percent: planReached(
      planned((city) => city.fact),
      plan,
    ),
    total_exits: sum((city) => city.exits),
    total_avg_check: share(
      checked,
      sum((city) => city.check_count),
    ),
    total_avg_per_person: share(takings, sumOf(counted, peopleOut)),
    workday_end: workdayEnd(counted),
    total_forecast: forecast,
    total_forecast_percent: isForecast ? planReached(plannedForecast, plan) : null,
    total_forecast_gap: isForecast && plan ? plannedForecast - plan : null,
    total_checks_per_hour: Math.round(sum((city) => city.checks_per_hour) * 10) / 10,
    total_sum_per_hour: sum((city) => city.sum_per_hour),
    economy_total_cash: sum(({ analysis }) => analysis.cash),
    economy_total_salary: salary,
    economy_salary_percent: percent(salary, takings),
    economy_total_analysis_sum: takings,
    economy_data_lag: checked - takings,
    risk_cities: byGap
      .filter((city) => city.risk_level === "risk")
      .map((city) => ({ ...riskItem(city), gap_to_plan: city.gap_to_plan })),
    efficiency_anti_top: largestFirst(cities, ({ analysis }) => analysis.efficiency_score).map((city) => ({
      ...riskItem(city),
      score: city.analysis.efficiency_score,
      reasons: city.analysis.efficiency_reasons,
    })),
    best_avg_per_person_city: best
      ? { key: best.key, title: best.title, avg_per_person: best.avg_per_person ?? 0, exits: best.exits }
      : null,
    health: healthOf(days),
    cities,
  };
}
