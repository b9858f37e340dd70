/*
 * Builds a row for each given city from one month's figures and puts the rows in order. A row
 * joins the totals of cityMonth, the figures of sameDaysIn, which also give the trend, and a list
 * of daily takings up to the business date. That list yields the active days as well and, with
 * today left out, the strongest and weakest weekday. Rows are then grouped by currency and sorted
 * by revenue within each group.
 */
import type { CityLeague, LeagueCity } from "../../contracts/analysis";
import { datesOfMonth } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { paceOf } from "../../lib/domain/verdicts";
import type { City } from "../ground/world";
import { sameDaysIn, workOn } from "../summary/periods";
import { businessDate } from "../workday/days";
import { cityMonth } from "./city-month";
import { ratio } from "./sheets";

interface Takings {
  date: string;
  revenue: number;
}

/** The finished days' mean takings tell a weekday's strength. 0 is Sunday. */
function weekdaysOf(days: readonly Takings[]): Pick<LeagueCity, "bestWeekday" | "worstWeekday"> {
  const ranked = [0, 1, 2, 3, 4, 5, 6]
    .map((weekday) => {
      // A bare date is parsed as UTC midnight, so getUTCDay names its own weekday in any server
      // time zone. A weekday without takings gives 0 / 0, which is NaN and fails the filter below.
      const own = days.filter(({ date, revenue }) => revenue > 0 && new Date(date).getUTCDay() === weekday);
      return { weekday, mean: sumOf(own, ({ revenue }) => revenue) / own.length };
    })
    .filter(({ mean }) => mean > 0)
    .sort((a, b) => b.mean - a.mean);
  // A single ranked weekday would be best and worst at once, so both stay null until there are
  // two.
  const [best, worst] = ranked.length > 1 ? [ranked[0], ranked.at(-1)] : [];
  return { bestWeekday: best?.weekday ?? null, worstWeekday: worst?.weekday ?? null };
}

function leagueCity(city: City, month: string): LeagueCity {
  const { exits, revenue, people, points, coverage, consistency } = cityMonth(city, month);
  const today = businessDate(city);
  const days = datesOfMonth(month)
    .filter((date) => date <= today)
    .map((date): Takings => ({ date, revenue: workOn(city, date).ofShifts.baseSum }));
  const sameDays = sameDaysIn(city, month);
  return {
    city: city.code,
    title: city.title,
    currencyCode: city.currencyCode,
    exits,
    revenue,
    daysActive: days.filter((day) => day.revenue > 0).length,
    people,
    points,
    revPerHour: ratio(coverage.eligibleRevenue, coverage.eligibleHours),
    revPerExit: ratio(revenue, exits),
    ...sameDays,
    trendPct: paceOf([sameDays]),
    ...weekdaysOf(days.filter(({ date }) => date < today)),
    daily: days.map((day) => day.revenue),
    timeCoverage: coverage,
    checkConsistency: consistency,
  };
}

/** Takings of different currencies cannot be ranked, so each currency has its own order. */
export function cityLeague(cities: readonly City[], month: string): CityLeague {
  const currencies = [...new Set(cities.map(({ currencyCode }) => currencyCode))];
  const place = ({ currencyCode }: LeagueCity) => currencies.indexOf(currencyCode);
  const rows = cities.map((city) => leagueCity(city, month));
  // Currencies follow the order in which the cities first bring them; a difference of 0 there
  // hands the decision to revenue, highest first.
  return { ok: true, month, cities: rows.sort((a, b) => place(a) - place(b) || b.revenue - a.revenue) };
}
