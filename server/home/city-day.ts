// A city's figures of one day. Every read of Home is made of these, so none can disagree with the workday.
import type { CityStatus, HomeCity } from "../../contracts/home";
import { towardsPlan } from "../../lib/domain/compared";
import { addDaysIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { planReached } from "../../lib/domain/verdicts";
import type { Call } from "../ground/call";
import { readDate, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { visibleCities } from "../ground/rights";
import type { City } from "../ground/world";
import { businessDate, dayOf, peekDay } from "../workday/days";
import { type DayMoney, financeOf } from "../workday/finance";
import type { Day } from "../workday/records";
import { minuteReached, takingsBy, type UsualTakings, usualTakings } from "./usual";

const ON_TRACK_PERCENT = 100;
const BEHIND_PERCENT = 70;
/** Until this part of a usual day is in, a single check would swing the forecast. */
const LEAST_PART_TO_JUDGE = 0.15;

export interface CityDay {
  city: City;
  date: string;
  /** For reading only. */
  day: Day;
  money: DayMoney;
  /** The turnover, which counts towards the plan: with the add-on sales. */
  revenue: number;
  plan: number;
  percentToPlan: number;
  exits: number;
  /** Somebody has a shift in it, or it was closed. A target alone does not open a day. */
  exists: boolean;
  isClosed: boolean;
  /** Minutes since 08:00 city time; see `minuteReached`. */
  minute: number;
  usual: UsualTakings;
  /** The takings by the end of the day, if it goes on as usual. Null early in the day and without a history. */
  forecast: number | null;
  status: CityStatus | null;
}

export function statusOf(forecast: number | null, plan: number): CityStatus | null {
  const percent = forecast === null ? null : planReached(forecast, plan);
  if (percent === null) return null;
  if (percent >= ON_TRACK_PERCENT) return "ontrack";
  return percent >= BEHIND_PERCENT ? "behind" : "atrisk";
}

function forecastOf(revenue: number, usual: UsualTakings, minute: number): number | null {
  const part = usual.final > 0 ? usual.by(minute) / usual.final : 0;
  return part < LEAST_PART_TO_JUDGE ? null : Math.round(revenue / part);
}

export function cityDayOf(city: City, date: string): CityDay {
  const running = businessDate(city);
  // The running day is asked for every few seconds, so it is kept.
  const day = date === running ? dayOf(city, date) : peekDay(city, date);
  const money = financeOf(day);
  const { sum: revenue, exits } = money;
  const isClosed = day.closedWith !== undefined;
  const [usual, minute] = [usualTakings(city, date), minuteReached(city, date)];
  const forecast = isClosed || date < running ? revenue : forecastOf(revenue, usual, minute);
  return {
    city,
    date,
    day,
    money,
    revenue,
    plan: day.plan,
    percentToPlan: planReached(revenue, day.plan) ?? 0,
    exits,
    exists: exits > 0 || isClosed,
    isClosed,
    minute,
    usual,
    forecast,
    status: statusOf(forecast, day.plan),
  };
}

export function cityRow({ city, date, minute, status, revenue, plan, percentToPlan, exits }: CityDay): HomeCity {
  const { code, title, currencyCode } = city;
  const beforeByNow = takingsBy(city, addDaysIso(date, -1), minute);
  return { city: code, title, date, currencyCode, status, revenue, beforeByNow, plan, percentToPlan, exits };
}

/** The caller's cities on one date. */
export interface NetworkDay {
  /** That of the first city, where each has its own. */
  date: string;
  /** That of the figures, also in a city that the caller does not see. */
  dateIn(city: City): string;
  days: CityDay[];
  /** That of the caller's first city. */
  currencyCode: string;
  /** The days that count in it: the only ones that may be added up or ranked together. */
  counted: CityDay[];
}

/**
 * For the `date` of the call, or with `ago` for each city's own running day or the one before: at 08:00 in one, another's
 * may be two hours old. `date` then only says what the caller calls it.
 */
export function networkDayOf({ world, account, input }: Call): NetworkDay {
  const cities = visibleCities(world, account);
  const [first] = cities;
  if (!first) throw new Refusal(404, "Город не найден");
  const asked = input.date ? readDate(input.date) : undefined;
  const ago = asked && input.ago === undefined ? undefined : readWhole(input.ago ?? 0, "Дней назад", 0, 1);
  const dateIn = (city: City) => (ago === undefined && asked) || addDaysIso(businessDate(city), -(ago ?? 0));
  const days = cities.map((city) => cityDayOf(city, dateIn(city)));
  const { currencyCode } = first;
  const counted = days.filter(({ city }) => city.currencyCode === currencyCode);
  return { date: asked ?? dateIn(first), dateIn, days, currencyCode, counted };
}

/** Give it days of one currency. */
export function totalsOf(days: readonly CityDay[]) {
  const [revenue, plan] = [sumOf(days, (day) => day.revenue), sumOf(days, (day) => day.plan)];
  const towards = towardsPlan(
    days,
    (day) => day.plan,
    (day) => day.revenue,
  );
  const [addonSales, net] = [sumOf(days, ({ money }) => money.addonSales), sumOf(days, ({ money }) => money.net)];
  return { revenue, addonSales, plan, percentToPlan: planReached(towards, plan) ?? 0, net };
}
