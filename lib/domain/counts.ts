import { pluralize } from "../text";

/** Counts of what many screens count. Those of shifts and checks are beside their own rules. */

export function citiesText(count: number): string {
  return `${count} ${pluralize(count, "город", "города", "городов")}`;
}

export function daysText(count: number): string {
  return `${count} ${pluralize(count, "день", "дня", "дней")}`;
}
