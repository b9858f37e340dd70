// Words for the fields that the client has none for: their rows travel ready to be shown.
import type { AuditDiffRow } from "../../contracts/history";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { ROLE_LABELS } from "../../lib/domain/account-roles";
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
/** Of a longer list only what differs is named. */
const MOST_NAMES = 5;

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

/** What a record holds for the system. Where a change of it matters to people, another field of the record tells it. */
const OF_THE_SYSTEM = (
  "endedAt initialized responsiblePrincipal sha256 size smsRequestedAt source stage tokenRevision type version " +
  "winnerKey workflowRevision"
).split(" ");

export function isForPeople(key: string): boolean {
  return !isTechnicalField(key) && !key.endsWith("Id") && !OF_THE_SYSTEM.includes(key);
}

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

/** The codes of one field, which elsewhere may be what somebody typed. */
const VALUES_OF: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  role: ROLE_LABELS,
  decision: { ...VALUES, approve: "одобрен", reject: "отклонён", ack: "разобрано" },
  verdict: { ok: "на месте", diff: "расхождение", missing: "не найдено" },
  schedule_kind: { weekly: "по дням недели", monthly: "по дням месяца" },
  assignee_mode: { employee: "сотрудник", city_lead: "руководитель города" },
  scope: { employee: "сотрудник", city: "город" },
  rewardKind: { percent: "процент", fixed: "сумма" },
  stakeMode: { percentage: "процент", fixed: "сумма" },
  metric: { sbor: "сбор", exits: "выходы", total_revenue: "общий сбор", revenue_per_exit: "сбор на выход" },
  duelMode: { day: "весь день", timed: "на время" },
  format: { pair: "пара", group: "группа" },
  mode: { personal: "лично", workchats: "рабочие чаты" },
  qtype: { single: "один ответ", multi: "несколько ответов" },
};

/** With seconds the server has stamped it. Without them somebody has typed it, by their city's clock. */
const MOMENT = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d)(:\d\d(\.\d+)?Z?)?$/;

export function rowLabel(key: string): string {
  return labelIn(MORE_LABELS, key) ?? fieldLabel(key);
}

function nameIn(value: unknown): string {
  if (!isRecord(value)) return String(value);
  return String(value.name ?? value.title ?? value.label ?? value.text ?? value.location_name ?? "");
}

function momentText(text: string, city?: City): string {
  const [, day = "", hour, seconds] = MOMENT.exec(text) ?? [];
  if (!hour) return text;
  const stamped = seconds && parseTimestamp(text);
  const { date, time } = stamped ? cityWallClock(city?.timezone, stamped) : { date: day, time: hour };
  return `${dottedDate(date)}, ${time}`;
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
    return names.every(Boolean) && names.length <= MOST_NAMES ? names.join(", ") : `${value.length} знач.`;
  }
  if (isRecord(value)) return nameIn(value) || "состав данных изменён";
  const text = String(value);
  const known = labelIn(VALUES_OF[key] ?? VALUES, text);
  return known ?? (isCalendarDate(text) ? dottedDate(text) : momentText(text, city));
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
    return isForPeople(key) && (hasValue(old) || hasValue(next)) && !isCanonicallyEqual(old ?? null, next ?? null);
  });
}

function without(list: unknown, other: unknown): unknown {
  if (!Array.isArray(list) || !Array.isArray(other) || Math.max(list.length, other.length) <= MOST_NAMES) return list;
  const own = list.filter((item) => !other.some((one) => isCanonicallyEqual(one, item)));
  return own.length ? own : undefined;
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
  const rows = changed.filter(hasWords).flatMap((field): AuditDiffRow[] => {
    const [was, is] = [before?.[field], after?.[field]];
    const old = before && valueText(field, without(was, is), city);
    const next = after && valueText(field, without(is, was), city);
    // Of a record that is new or gone, what it was not says nothing.
    if (!(before && after) && ["нет", OTHER_DATA.afterText].includes(old ?? next ?? "")) return [];
    const [beforeText, afterText] =
      old === next ? [OTHER_DATA.beforeText, OTHER_DATA.afterText] : [old ?? "не было", next ?? "удалено"];
    const sides = { ...(before && { before: before[field] ?? null }), ...(after && { after: after[field] ?? null }) };
    return [{ field, label: rowLabel(field), kind, ...sides, beforeText, afterText }];
  });
  return rows.slice(0, MOST_ROWS);
}
