import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import { seedHiring } from "./seed";

export const hiringOf = cityRecords(seedHiring);

/** The one count behind the sidebar's badge and the day plan. */
export function interviewCountOn(city: City, date: string): number {
  return hiringOf(city).interviewDates.filter((planned) => planned === date).length;
}
