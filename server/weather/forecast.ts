// The weather is made from a city and a date, with no outside request. A day's figures are sums over its hours.
import type { PrecipitationWindow, WeatherDay, WeatherHour, WeatherReport } from "../../contracts/weather";
import { addDaysIso, cityDateIso, cityWallClock, cityWallClockToMs } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { minuteClock } from "../../lib/domain/weather/clock";
import { MINUTE_MS } from "../../lib/durations";
import type { City } from "../ground/world";
import { randomFor } from "../seed/random";
import { sunOf, usualTemperature } from "./climate";

/**
 * Compared with the city's `seed.index`. The storm falls only on the date the world started, so a
 * clock moved on leaves it behind.
 */
const CITY_WITH_STORM = 1;
const CITY_WITH_STALE_REPORT = 2;
const FORECAST_DAYS = 7;
/**
 * `fetchedAt` is rounded down to this step: at 10:07 UTC it says 10:00, and 05:00 for the stale
 * city.
 */
const RENEWED_EVERY_MS = 15 * MINUTE_MS;
const STALE_BY_MS = 5 * 60 * MINUTE_MS;
const WARMEST_HOUR = 15;

/** Hours from `from` up to, but without, `to`. */
interface Shower {
  from: number;
  to: number;
  peakMm: number;
}

interface Outlook {
  isStorm: boolean;
  sky: string;
  mean: number;
  swing: number;
  wind: number;
  showers: Shower[];
}

/**
 * An hour made here has all its figures, so the sums and extremes below need no null checks.
 */
type Hour = { [Field in keyof WeatherHour]: NonNullable<WeatherHour[Field]> };

/**
 * `|| 0` turns a negative zero into a plain one: -0.04 rounds to -0, which `toEqual` tells apart
 * from 0.
 */
const tenths = (value: number) => Math.round(value * 10) / 10 || 0;
/**
 * `to` is already dry, so the last wet hour is `to - 1`. From 13 to 20 the peak is at 16.
 */
const peakHour = ({ from, to }: Shower) => Math.floor((from + to - 1) / 2);

/**
 * The random source is seeded with city and date alone, so a day gets the same figures whenever it
 * is asked for. The draws share one sequence: adding or moving one changes the figures drawn after
 * it.
 */
function outlookOf(city: City, date: string): Outlook {
  const random = randomFor(`${city.code} ${date} forecast`);
  const isStorm =
    city.seed.index === CITY_WITH_STORM && date === cityDateIso(city.timezone, new Date(city.world.startedAt));
  const shower = (from: number, longest: number): Shower => ({
    from,
    to: Math.min(24, from + random.between(1, longest)),
    peakMm: random.between(2, 18) / 10,
  });
  // These cannot overlap: the first ends by 14 and the second starts at 15 or later. One starting
  // at 22 could last until 26, so its end is cut to 24 to stay within the date.
  const possible = [shower(random.between(5, 11), 3), shower(random.between(15, 22), 4)];
  const showers = isStorm ? [{ from: 13, to: 20, peakMm: 6.5 }] : possible.filter(() => random.chance(0.3));
  return {
    isStorm,
    showers,
    sky: random.pick(showers.length ? ["partlycloudy", "cloudy"] : ["clearsky", "fair", "partlycloudy", "cloudy"]),
    mean: usualTemperature(city, date) + random.between(-30, 30) / 10,
    swing: random.between(25, 45) / 10,
    wind: isStorm ? 46 : random.between(7, 23),
  };
}

/** The offset is that of the date's noon, so that it also holds where the clocks are changed at night. */
function localTimes(city: City, date: string): (minute: number) => string {
  // Noon read as UTC less the real moment of local noon. At three hours ahead of UTC that is 12:00
  // less 09:00, so 180 minutes.
  const offset = (Date.parse(`${date}T12:00:00Z`) - cityWallClockToMs(date, "12:00", city.timezone)) / MINUTE_MS;
  const suffix = `${offset < 0 ? "-" : "+"}${minuteClock(Math.abs(offset))}`;
  // Minute 1440 would belong to the next date, so a shower that lasts until midnight ends at 23:59
  // of its own.
  return (minute) => `${date}T${minuteClock(Math.min(minute, 23 * 60 + 59))}:00${suffix}`;
}

/**
 * Sleet comes before the storm's rain: at 2.9 °C even a storm gives sleet, and thunder needs at
 * least 3 °C.
 */
function wetSymbol(temperature: number, isStorm: boolean): string {
  if (temperature <= 0) return isStorm ? "heavysnow" : "snow";
  if (temperature < 3) return "sleet";
  return isStorm ? "heavyrainandthunder" : "rain";
}

/**
 * Warmth runs from 1 at 15:00 to -1 at 03:00 and moves both temperature and wind. Rain falls off
 * with the distance from the peak: the storm's 6.5 mm at 16:00 is 3.3 at 17:00 and 1.6 at 19:00.
 * The floor of 0.1 keeps an hour within a shower from counting as dry.
 */
function hourOf(outlook: Outlook, hour: number, time: string): Hour {
  const warmth = Math.cos((2 * Math.PI * (hour - WARMEST_HOUR)) / 24);
  const temperatureC = tenths(outlook.mean + outlook.swing * warmth);
  const shower = outlook.showers.find(({ from, to }) => hour >= from && hour < to);
  const precipitationMm = shower ? tenths(Math.max(0.1, shower.peakMm / (1 + Math.abs(hour - peakHour(shower))))) : 0;
  const dryChance = outlook.showers.length ? 20 : 5;
  return {
    time,
    symbolCode: shower ? wetSymbol(temperatureC, outlook.isStorm) : outlook.sky,
    temperatureC,
    precipitationMm,
    precipitationProbabilityPct: shower ? Math.min(95, 50 + Math.round(precipitationMm * 20)) : dryChance,
    windSpeedKph: Math.round(outlook.wind * (0.75 + 0.25 * warmth)),
  };
}

/**
 * Wind takes more from cold air: 20 km/h makes 9 °C feel like 4, but 12 °C like 10.3.
 */
function feelsLike({ temperatureC, windSpeedKph }: Hour): number {
  return tenths(temperatureC - windSpeedKph / (temperatureC < 10 ? 4 : 12));
}

/**
 * Takes the whole day's amount, not an hour's. The storm's hours add up to 20.7 mm, which is high.
 */
function riskOf(amountMm: number): string {
  if (amountMm >= 8) return "high";
  if (amountMm >= 2) return "medium";
  return amountMm > 0 ? "low" : "none";
}

function forecastDay(city: City, date: string): WeatherDay & { timeline: Hour[] } {
  const [outlook, at, sun] = [outlookOf(city, date), localTimes(city, date), sunOf(city, date)];
  const timeline = Array.from({ length: 24 }, (_, hour) => hourOf(outlook, hour, at(hour * 60)));
  const windowOf = (shower: Shower): PrecipitationWindow => ({
    start: at(shower.from * 60),
    end: at(shower.to * 60),
    peakTime: at(peakHour(shower) * 60),
    peakAmountMm: shower.peakMm,
  });
  // Sorted as a copy, because `precipitationWindows` below keeps the order of time. On a dry day
  // `main` is undefined, so the symbol falls back to the sky and the single window to null.
  const [main] = [...outlook.showers].sort((one, other) => other.peakMm - one.peakMm);
  const [temperatures, felt] = [timeline.map((hour) => hour.temperatureC), timeline.map(feelsLike)];
  // Adds the hours as already rounded, so the day agrees with its timeline; the outer rounding
  // only drops floating-point remainders.
  const amount = tenths(sumOf(timeline, (hour) => hour.precipitationMm));
  return {
    date,
    symbolCode: (main && timeline[peakHour(main)]?.symbolCode) ?? outlook.sky,
    temperatureMinC: Math.min(...temperatures),
    temperatureMaxC: Math.max(...temperatures),
    feelsLikeMinC: Math.min(...felt),
    feelsLikeMaxC: Math.max(...felt),
    precipitationRisk: riskOf(amount),
    precipitationAmountMm: amount,
    precipitationProbabilityMaxPct: Math.max(...timeline.map((hour) => hour.precipitationProbabilityPct)),
    precipitationWindows: outlook.showers.map(windowOf),
    precipitationWindow: main ? windowOf(main) : null,
    windSpeedMaxKph: Math.max(...timeline.map((hour) => hour.windSpeedKph)),
    sunrise: at(sun.rise),
    sunset: at(sun.set),
    timeline,
  };
}

export function weatherReport(city: City): WeatherReport {
  const { code, title, timezone } = city;
  const now = city.world.now();
  const { date, time } = cityWallClock(timezone, new Date(now));
  const [hours = 0, minutes = 0] = time.split(":").map(Number);
  // The figures are those of the whole hour, and only the time carries the minutes: at 14:37 this
  // is the timeline's hour 14, stamped 14:37.
  const hour = hourOf(outlookOf(city, date), hours, localTimes(city, date)(hours * 60 + minutes));
  const { precipitationMm, ...present } = hour;
  // Staleness changes the flag and `fetchedAt` alone; the forecast itself is still made for the
  // present date.
  const stale = city.seed.index === CITY_WITH_STALE_REPORT;
  return {
    available: true,
    city: { code, title, timezone },
    current: { ...present, feelsLikeC: feelsLike(hour), precipitationAmountNextHourMm: precipitationMm },
    today: forecastDay(city, date),
    days: Array.from({ length: FORECAST_DAYS }, (_, ahead) => forecastDay(city, addDaysIso(date, ahead))),
    provider: "local",
    source: "",
    attribution: { label: "учебный прогноз", url: "" },
    stale,
    fetchedAt: new Date(now - (now % RENEWED_EVERY_MS) - (stale ? STALE_BY_MS : 0)).toISOString(),
  };
}
