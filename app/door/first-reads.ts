import type { Host } from "../../contracts/host";
import { addMonthsIso, decadeOf, mondayOf, payrollRange } from "../../lib/domain/calendar";

/** Fills in what an entry's `firstReads` leave open. */
export function firstReadPath(template: string, city: Host["city"]): string {
  const date = city.businessDate();
  const month = date.slice(0, 7);
  const today = city.today();
  const values: Record<string, string> = {
    ...{ city: city.code(), date, month, lastMonth: addMonthsIso(month, -1), monday: mondayOf(today) },
    ...payrollRange(today.slice(0, 7), decadeOf(today)),
  };
  return template.replace(/\{(\w+)\}/g, (_, name) => encodeURIComponent(values[name] ?? ""));
}
