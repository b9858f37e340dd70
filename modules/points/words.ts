import { money } from "../../lib/screen/rail-figures";

/** A rate that does not exist is no zero. */
export function rateText(perHour: number | null): string {
  return perHour === null ? "—" : `${money(perHour)}/час`;
}
