// Words for the fields that the client has none for: their rows travel ready to be shown.
import type { AuditDiffRow } from "../../contracts/history";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { isAccountRole, ROLE_LABELS } from "../../lib/domain/account-roles";
import { labelIn } from "../../lib/domain/audit/display";
import { FIELD_LABELS, fieldLabel, isTechnicalField, RECORD_LABELS } from "../../lib/domain/audit/fields";
import { isFilled } from "../../lib/domain/audit/values";
import { cityWallClock, dottedDate, isCalendarDate, parseTimestamp } from "../../lib/domain/dates";
import { formatAmount } from "../../lib/domain/money";
import { SALARY_RATES_FALLBACK } from "../../lib/domain/salary";
import { INTERVIEW_STATUSES, LEAD_STATUS_MAP } from "../../lib/domain/staff-tables";
import { isRecord } from "../../lib/parse";
import type { Body } from "../ground/http";
import type { City } from "../ground/world";

/** As many as the client shows. */
const MOST_ROWS = 12;

/** Of the fields that the client has no words for. */
const MORE_LABELS: Readonly<Record<string, string>> = {
  ...RECORD_LABELS,
  ...Object.fromEntries(
    Object.keys(SALARY_RATES_FALLBACK.tiers).map((level) => [`rate ${level}`, `Процент ЗП ${level}`]),
  ),
};

/** Of a candidate or a meeting with one. */
const HIRING_STATUSES = Object.fromEntries(
  Object.entries({ ...LEAD_STATUS_MAP, ...INTERVIEW_STATUSES }).map(([code, { label }]) => [code, label]),
);

/** Codes that would otherwise be shown as they are stored. */
const VALUES: Readonly<Record<string, string>> = {
  ...HIRING_STATUSES,
  attended: "вышел",
  taken: "в работе",
  in_progress: "в работе",
  review: "на проверке",
  done: "готово",
  open: "открыт",
  closed: "закрыт",
  pending: "на одобрении",
  approved: "одобрен",
  rejected: "отклонён",
  submitted: "ждёт решения",
  resolved: "разобрано",
  reopened: "снова открыто",
  auto_hidden: "скрыто системой",
  low: "низкий",
  normal: "обычный",
  high: "высокий",
  urgent: "срочный",
};

/** As the server stamps it. Without seconds a time is one that somebody has typed, by their city's clock. */
const MOMENT = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d:\d\d(\.\d+)?Z?$/;

export function rowLabel(key: string): string {
  return labelIn(MORE_LABELS, key) ?? fieldLabel(key);
}

function nameIn(value: unknown): string {
  if (!isRecord(value)) return String(value);
  return String(value.name ?? value.title ?? value.label ?? value.text ?? "");
}

export function valueText(key: string, value: unknown, city?: City): string {
  if (!isFilled(value)) return "—";
  if (/(Minor|_minor)$/.test(key)) {
    return formatAmount(Number(value) / 100, city?.currencyCode ?? "RUB", city?.locale ?? "ru-RU");
  }
  if (key.endsWith("Pct")) {
    // Only a city's own shares are kept as fractions.
    const isFraction = Object.hasOwn(FIELD_LABELS, key) && Math.abs(Number(value)) <= 1;
    return `${Math.round(Number(value) * (isFraction ? 1000 : 10)) / 10}%`;
  }
  if (typeof value === "boolean") return value ? "да" : "нет";
  if (Array.isArray(value)) {
    const names = value.map(nameIn);
    if (!value.length) return "пусто";
    return names.every(Boolean) && names.length <= 5 ? names.join(", ") : `${value.length} знач.`;
  }
  if (isRecord(value)) return nameIn(value) || "состав данных изменён";
  const text = String(value);
  if (key === "role" && isAccountRole(value)) return ROLE_LABELS[value];
  const moment = MOMENT.test(text) ? parseTimestamp(text) : null;
  if (moment) {
    const { date, time } = cityWallClock(city?.timezone, moment);
    return `${dottedDate(date)}, ${time}`;
  }
  return labelIn(VALUES, text) ?? (isCalendarDate(text) ? dottedDate(text) : text);
}

export const OTHER_DATA: AuditDiffRow = {
  field: "other",
  label: "Другие данные",
  kind: "changed",
  beforeText: "прежние",
  afterText: "состав данных изменён",
};

const hasValue = (value: unknown) => isFilled(value) && !(Array.isArray(value) && !value.length);

/** The fields that differ, without those that say nothing to a person. */
export function changedFields(before: Body = {}, after: Body = {}): string[] {
  return Object.keys({ ...before, ...after }).filter((key) => {
    const [old, next] = [before[key], after[key]];
    return (
      !isTechnicalField(key) && (hasValue(old) || hasValue(next)) && !isCanonicallyEqual(old ?? null, next ?? null)
    );
  });
}

const isOfHiring = (side?: Body) => Object.hasOwn(HIRING_STATUSES, String(side?.status));

/** Nothing when the client's own words do for every field that matters. A change of other fields alone is still told. */
export function readyRows(before: Body | undefined, after: Body | undefined, city?: City): AuditDiffRow[] | undefined {
  const changed = changedFields(before, after);
  const needsWords = (key: string) =>
    Object.hasOwn(MORE_LABELS, key) || (key === "status" && (isOfHiring(before) || isOfHiring(after)));
  const hasWords = (key: string) => Object.hasOwn(MORE_LABELS, key) || Object.hasOwn(FIELD_LABELS, key);
  if (before && after && !changed.some(hasWords)) return [OTHER_DATA];
  if (!changed.some(needsWords)) return undefined;
  const kind = !before ? "added" : after ? "changed" : "removed";
  return changed
    .filter(hasWords)
    .slice(0, MOST_ROWS)
    .map((field) => ({
      field,
      label: rowLabel(field),
      kind,
      ...(before && { before: before[field] ?? null }),
      ...(after && { after: after[field] ?? null }),
      beforeText: before ? valueText(field, before[field], city) : "не было",
      afterText: after ? valueText(field, after[field], city) : "удалено",
    }));
}
