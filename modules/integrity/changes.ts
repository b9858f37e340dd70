// What changed, as rows of "before" and "after", and a case's sums and times by its own city.
import type { CityRecord } from "../../contracts/city";
import { fieldLabel, isTechnicalField } from "../../lib/domain/audit/fields";
import { cleanText, isFilled } from "../../lib/domain/audit/values";
import { cityFacts, cityTimezoneByCode } from "../../lib/domain/city";
import { cityWallClock, dottedDate, isIsoDate, parseTimestamp } from "../../lib/domain/dates";
import { levelOfCode } from "../../lib/domain/levels";
import { isRecord } from "../../lib/parse";
import type { Issue } from "./issue";

type Cities = readonly CityRecord[];
type Money = Pick<Issue, "city" | "currency">;

export interface ChangeRow {
  label: string;
  before: string;
  after: string;
}

const NOTHING = "—";
const MOST_ROWS = 12;

/** Hundredths in the money of the case's city, with the small coins only where there are some. */
export function minorMoney(minor: number, { city, currency }: Money, cities: Cities): string {
  const facts = cityFacts(cities, city);
  const digits = minor % 100 === 0 ? 0 : 2;
  const format = (code: string) =>
    new Intl.NumberFormat(facts.locale, {
      style: "currency",
      currency: code,
      currencyDisplay: "narrowSymbol",
      minimumFractionDigits: digits,
      maximumFractionDigits: digits,
    }).format(minor / 100);
  try {
    return format(currency || facts.currency).replace("-", "−");
  } catch {
    return format(facts.currency).replace("-", "−");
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

const WORDS: Readonly<Record<string, string>> = {
  pending: "на одобрении",
  approved: "одобрен",
  rejected: "отклонён",
  open: "открыт",
  closed: "закрыт",
  active: "активен",
  inactive: "неактивен",
  expense: "расход",
  ad: "реклама",
};

function valueText(key: string, value: unknown, issue: Money, cities: Cities): string {
  if (!isFilled(value)) return NOTHING;
  const number = Number(value);
  if (/^(level|levelCode|level_code)$/.test(key)) return levelOfCode(String(value));
  if (/(Minor|_minor)$/.test(key) && Number.isFinite(number)) return minorMoney(number, issue, cities);
  if (/^(amount|revenue|bonus)$/.test(key) && Number.isFinite(number)) return minorMoney(number * 100, issue, cities);
  if (typeof value === "boolean") return value ? "Да" : "Нет";
  if (Array.isArray(value)) return `${value.length} знач.`;
  if (isRecord(value)) return "состав данных изменён";
  const text = cleanText(value, NOTHING);
  if (/^(approval|status|category)$/.test(key)) return WORDS[text.toLowerCase()] ?? text;
  return /^\d{4}-\d{2}-\d{2}([T ]\d{2}:\d{2}(:\d{2}(\.\d+)?)?)?$/.test(text) ? momentText(text) : text;
}

export function changeRows(issue: Issue, cities: Cities): ChangeRow[] {
  if (issue.diff.length) {
    return issue.diff.slice(0, MOST_ROWS).map(({ label, key, field, before, after, beforeText, afterText }) => {
      const name = String(key || field || "");
      const told = (text: unknown, value: unknown) => cleanText(text) || valueText(name, value, issue, cities);
      return {
        label: cleanText(label) || fieldLabel(name),
        before: told(beforeText, before),
        after: told(afterText, after),
      };
    });
  }
  const [before, after] = [issue.before, issue.after].map((side) => (isRecord(side) ? side : undefined));
  return Object.keys({ ...before, ...after })
    .filter((key) => !isTechnicalField(key) && JSON.stringify(before?.[key]) !== JSON.stringify(after?.[key]))
    .slice(0, MOST_ROWS)
    .map((key) => ({
      label: fieldLabel(key),
      before: before ? valueText(key, before[key], issue, cities) : NOTHING,
      after: after ? valueText(key, after[key], issue, cities) : "удалено",
    }));
}
