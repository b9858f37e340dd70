import { pluralize } from "../text";
import { pluralChecks } from "./checks";

/** Counts of what many screens count. Those of shifts are beside their own rules. */

export function citiesText(count: number): string {
  return `${count} ${pluralize(count, "город", "города", "городов")}`;
}

/** Their takings are in the turnover, and not in what is set against the plan. */
export function unplannedText(count: number): string | false {
  return count > 0 && `без плана ${count} ${pluralize(count, "город", "города", "городов")}`;
}

export function daysText(count: number): string {
  return `${count} ${pluralize(count, "день", "дня", "дней")}`;
}

export function minutesText(count: number): string {
  return `${count} ${pluralize(count, "минута", "минуты", "минут")}`;
}

export function checksText(count: number): string {
  return `${count} ${pluralChecks(count)}`;
}

export function filesText(count: number): string {
  return `${count} ${pluralize(count, "файл", "файла", "файлов")}`;
}
