// What a date is usually like in a city: its daylight and its warmth.
import { DAY_MS } from "../../lib/durations";
import type { City } from "../ground/world";

const LATITUDES = [58, 45, 54, 56, 51];
const SOLAR_NOON_MINUTE = 12 * 60 + 45;
const DEGREE = Math.PI / 180;

function latitudeOf({ seed }: City): number {
  return LATITUDES[seed.index % LATITUDES.length] ?? 55;
}

/** 1 on the given day of the year, -1 half a year from it. */
function nearness(date: string, dayOfYear: number): number {
  const day = (Date.parse(date) - Date.parse(`${date.slice(0, 4)}-01-01`)) / DAY_MS;
  return Math.cos((2 * Math.PI * (day - dayOfYear)) / 365);
}

/** Minutes of the day. */
export function sunOf(city: City, date: string): { rise: number; set: number } {
  const declination = 23.44 * DEGREE * nearness(date, 171);
  const halfDay = Math.round((Math.acos(-Math.tan(latitudeOf(city) * DEGREE) * Math.tan(declination)) / DEGREE) * 4);
  return { rise: SOLAR_NOON_MINUTE - halfDay, set: SOLAR_NOON_MINUTE + halfDay };
}

/** The day's mean in °C. The year is warmest a month after its longest day. */
export function usualTemperature(city: City, date: string): number {
  return 6 + (55 - latitudeOf(city)) * 0.5 + 14 * nearness(date, 200);
}
