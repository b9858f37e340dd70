/*
 * Asks for a city's weather and turns every outcome but a 401 into a parsed report, with one
 * request for calls that overlap.
 */
import type { WeatherReport } from "../../contracts/weather";
import { parseWeatherReport } from "../domain/weather/report";
import { exchange, type Transport, withQuery } from "./api";

const LIMIT_MS = 6500;

const underWay = new Map<string, Promise<WeatherReport | null>>();

async function fetchWeather(transport: Transport, city: string): Promise<WeatherReport | null> {
  const init: RequestInit = { cache: "no-store", credentials: "same-origin", headers: { Accept: "application/json" } };
  try {
    const { response, reply } = await exchange(transport, withQuery("/api/weather", { city }), init, LIMIT_MS);
    // A refusal such as 500 is parsed as an empty record, whatever its body says.
    return response.status === 401 ? null : parseWeatherReport(response.ok ? { ...reply } : {});
  } catch {
    return parseWeatherReport({ errorCode: "WEATHER_UNAVAILABLE" });
  }
}

/** Never rejects: a failure is a report that is not available, and an ended session gives null. Callers share a request. */
export function requestWeather(transport: Transport, city: string): Promise<WeatherReport | null> {
  // The entry goes once the request settles, so no result is kept. The callback of finally runs
  // later, after the set below.
  const request = underWay.get(city) ?? fetchWeather(transport, city).finally(() => underWay.delete(city));
  underWay.set(city, request);
  return request;
}
