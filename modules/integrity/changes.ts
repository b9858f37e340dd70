// What changed, as rows of "before" and "after", and a case's sums and times by its own city.
import type { CityRecord } from "../../contracts/city";
import { fieldText } from "../../lib/domain/audit/display";
import { type ChangeRow, changeRows } from "../../lib/domain/audit/rows";
import { cityFacts, cityTimezoneByCode } from "../../lib/domain/city";
import { cityWallClock, dottedDate, isIsoDate, parseTimestamp } from "../../lib/domain/dates";
import { formatMinor } from "../../lib/domain/money";
import { isRecord } from "../../lib/parse";
import type { Issue } from "./issue";

type Cities = readonly CityRecord[];
type Money = Pick<Issue, "city" | "currency">;

const isSum = (field: string) => /amount|revenue|gross|total/i.test(field);
const sumsFirst = (one: string, other: string) => Number(isSum(other)) - Number(isSum(one));

function sideOf(side: unknown): Record<string, unknown> | undefined {
  return isRecord(side) ? Object.fromEntries(Object.entries(side).sort(([a], [b]) => sumsFirst(a, b))) : undefined;
}

/** Hundredths in the money of the case's city, with the small coins only where there are some. */
export function minorMoney(minor: number, { city, currency }: Money, cities: Cities): string {
  const facts = cityFacts(cities, city);
  try {
    return formatMinor(minor, currency || facts.currency, facts.locale);
  } catch {
    return formatMinor(minor, facts.currency, facts.locale);
  }
}

function dateText(date: string): string {
  return isIsoDate(date) ? dottedDate(date) : date;
}

export function momentText(stamp: string, zone?: string): string {
  const moment = isIsoDate(stamp) ? null : parseTimestamp(stamp);
  if (!moment) return dateText(stamp);
  const { date, time } = cityWallClock(zone, moment);
  return `${dottedDate(date)}, ${time}`;
}

/** Only the time where it was changed on the business date itself. */
export function changedText({ occurredAt, businessDate, city }: Issue, cities: Cities): string {
  if (!occurredAt) return "Время изменения не указано";
  const moment = isIsoDate(occurredAt) ? null : parseTimestamp(occurredAt);
  if (!moment) return `Изменено ${dateText(occurredAt)}`;
  const { date, time } = cityWallClock(cityTimezoneByCode(cities, city), moment);
  return date === businessDate ? `Изменено в ${time}` : `Изменено ${dottedDate(date)}, ${time}`;
}

/** The sum comes first: a card shows the first row alone, and long records are cut. */
export function issueRows(issue: Issue, cities: Cities): ChangeRow[] {
  const { action, city, before, after } = issue;
  const told = (text: string, field: string, value: unknown) => text || fieldText(field, value, issue, cities);
  const diff = [...issue.diff]
    .sort((a, b) => sumsFirst(a.field, b.field))
    .map((row) => ({
      ...row,
      beforeText: told(row.beforeText, row.field, row.before),
      afterText: told(row.afterText, row.field, row.after),
    }));
  return changeRows(
    { action, city, detail: { before: sideOf(before), after: sideOf(after) }, presentation: { diff } },
    cities,
  );
}
