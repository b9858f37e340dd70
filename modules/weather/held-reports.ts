import type { WeatherReport } from "../../contracts/weather";
import { cityNow } from "../../lib/domain/weather/clock";
import { onServerClock } from "../../lib/net/server-clock";

const FRESH_MS = 300_000;

interface HeldReport {
  report: WeatherReport;
  at: number;
}

/** The last report of each city, for as long as the page lives. */
export type HeldReports = Map<string, HeldReport>;

/** Either way round: a clock that was set back must not hold a report for hours. */
export function isFresh({ at }: HeldReport): boolean {
  return Math.abs(Date.now() - at) < FRESH_MS;
}

/** After the city's midnight even a fresh report speaks of yesterday. */
export function isOfToday({ report, at }: HeldReport): boolean {
  const zone = report.city.timezone;
  const today = zone && cityNow(zone).date;
  return today !== "" && today === cityNow(zone, "", new Date(onServerClock(at))).date;
}
