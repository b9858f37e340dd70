// Words for the fields that the client has none for: their rows travel ready to be shown.
import type { AuditDiffRow } from "../../contracts/history";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { MODULE_KINDS } from "../../lib/domain/academy";
import { ROLE_LABELS } from "../../lib/domain/account-roles";
import { ADDON_CATEGORY_LABELS } from "../../lib/domain/addon-catalogue";
import type { AuditEntity } from "../../lib/domain/audit/actions";
import { labelIn } from "../../lib/domain/audit/display";
import { FIELD_LABELS, fieldLabel, isTechnicalField, RECORD_LABELS } from "../../lib/domain/audit/fields";
import { isFilled } from "../../lib/domain/audit/values";
import { monthLabelRu, WEEKDAYS_SHORT } from "../../lib/domain/calendar";
import { DELIVERY_STATES } from "../../lib/domain/check-delivery";
import { cityWallClock, dottedDate, isCalendarDate, parseTimestamp } from "../../lib/domain/dates";
import { DDBT_TITLES } from "../../lib/domain/debts";
import { DUEL_STATUS_LABELS, PRACTICE_STATUS_LABELS } from "../../lib/domain/duels";
import { AUTUMN_DAYS, AUTUMN_STATUS_LABELS } from "../../lib/domain/employees";
import { PHOTO_STATUSES, WORKFLOWS } from "../../lib/domain/gallery-workflows";
import { formatAmount } from "../../lib/domain/money";
import { POST_STATUS_META } from "../../lib/domain/post-statuses";
import { SALARY_RATES_FALLBACK } from "../../lib/domain/salary";
import { REQUESTED, SHIFT_STATUS_MAP } from "../../lib/domain/shift-board";
import { INTERVIEW_STATUSES, LEAD_STATUS_MAP } from "../../lib/domain/staff-tables";
import { TASK_PRIORITIES, TASK_STATUSES } from "../../lib/domain/task-words";
import { asRecord, isRecord } from "../../lib/parse";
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

type Words = Readonly<Record<string, string>>;

const labelsOf = (table: Readonly<Record<string, { label: string } | readonly [label: string, ...unknown[]]>>): Words =>
  Object.fromEntries(Object.entries(table).map(([code, word]) => [code, "label" in word ? word.label : word[0]]));

/** Of a candidate or a meeting with one. */
const HIRING_STATUSES = labelsOf({ ...LEAD_STATUS_MAP, ...INTERVIEW_STATUSES });

const DUEL_KINDS: Words = {
  photo: "Заруба фотографов",
  photo_pair: "Заруба фотографов",
  photo_group: "Заруба фотографов",
  city: "Городская заруба",
  city_pair: "Городская заруба",
  city_group: "Городская заруба",
};

/** What a record's own screen calls its codes: a duel that is "pending" waits for no approval. */
const WORDS_OF: Partial<Record<AuditEntity, Readonly<Record<string, Words>>>> = {
  academy: { kind: labelsOf(MODULE_KINDS) },
  addon_product: { category: ADDON_CATEGORY_LABELS },
  arena_practice: { status: PRACTICE_STATUS_LABELS },
  autumn_status: { status: AUTUMN_STATUS_LABELS },
  availability: { status: { available: "Доступен", unavailable: "Занят" } },
  broadcast: { kind: { all: "Все", cities: "Города", people: "Люди" } },
  check_delivery: { status: DELIVERY_STATES },
  duel: { status: DUEL_STATUS_LABELS, kind: DUEL_KINDS },
  duel_season: { status: { draft: "Черновик", active: "Идёт", finished: "Завершён", archived: "В архиве" } },
  duel_template: { kind: DUEL_KINDS },
  gallery: { workflowStatus: labelsOf(WORKFLOWS) },
  gallery_photo: { status: labelsOf(PHOTO_STATUSES) },
  interview: { status: HIRING_STATUSES },
  lead: { status: HIRING_STATUSES },
  post: { status: labelsOf(POST_STATUS_META) },
  shift_slot: { status: { ...labelsOf(SHIFT_STATUS_MAP), [REQUESTED]: "Заявка фотографа" } },
  task: { status: labelsOf(TASK_STATUSES) },
};

/** Whose words and whose money a value is told in. */
interface Telling {
  entity?: string;
  city?: City;
  /** Of the network: a person's rights name them by their codes. */
  cities?: readonly City[];
}

function wordsFor(entity: string | undefined, key: string): Words | undefined {
  return WORDS_OF[entity as AuditEntity]?.[key];
}

/** What a record holds for the system. Where a change of it matters to people, another field of the record tells it. */
const OF_THE_SYSTEM = (
  "endedAt initialized responsiblePrincipal sha256 size smsRequestedAt source stage tokenRevision type version " +
  "winnerKey workflowRevision"
).split(" ");

export function isForPeople(key: string): boolean {
  return !isTechnicalField(key) && !key.endsWith("Id") && !OF_THE_SYSTEM.includes(key);
}

/** Codes that would otherwise be shown as they are stored. */
const VALUES: Words = {
  ...HIRING_STATUSES,
  attended: "выход состоялся",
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
};

/** The codes of one field, which elsewhere may be what somebody typed. */
const VALUES_OF: Readonly<Record<string, Words>> = {
  role: ROLE_LABELS,
  priority: TASK_PRIORITIES,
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
  availableDays: Object.fromEntries(AUTUMN_DAYS.map((day, place) => [day, WEEKDAYS_SHORT[place] ?? day])),
  done: { 0: "нет", 1: "да" },
  ledger: DDBT_TITLES,
  outcome: { no_show: "выход не состоялся", cancelled: "отменён", replaced: "заменён" },
  payTerms: { agreed: "прежние", rates: "новые ставки, доли прежние", present: "новые" },
  riskLevel: { none: "нет", watch: "есть", high: "высокий" },
};

/** With seconds the server has stamped it. Without them somebody has typed it, by their city's clock. */
const MOMENT = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d)(:\d\d(\.\d+)?Z?)?$/;

const hasWord = (key: string) => Object.hasOwn(MORE_LABELS, key) || Object.hasOwn(FIELD_LABELS, key);

/** Their records are called by the person's name. */
const OF_PEOPLE: readonly (string | undefined)[] = ["interview", "lead", "shift_slot"];

export function rowLabel(key: string, entity?: string): string {
  if (key === "name" && OF_PEOPLE.includes(entity)) return "Имя";
  return labelIn(MORE_LABELS, key) ?? fieldLabel(key);
}

function nameIn(value: unknown): string {
  if (!isRecord(value)) return String(value);
  if (value.slotTime) return `${WEEKDAYS_SHORT[Number(value.weekday)]} ${value.slotTime}`;
  return String(value.name ?? value.title ?? value.label ?? value.text ?? value.location_name ?? "");
}

function momentText(text: string, city?: City): string {
  const [, day = "", hour, seconds] = MOMENT.exec(text) ?? [];
  if (!hour) return text;
  const stamped = seconds && parseTimestamp(text);
  const { date, time } = stamped ? cityWallClock(city?.timezone, stamped) : { date: day, time: hour };
  return `${dottedDate(date)}, ${time}`;
}

export function valueText(key: string, value: unknown, telling: Telling = {}): string {
  const { entity, city, cities = [] } = telling;
  if (!isFilled(value)) return "—";
  if (/(Minor|_minor)$/.test(key)) {
    return formatAmount(Number(value) / 100, city?.currencyCode ?? "RUB", city?.locale ?? "ru-RU");
  }
  if (/pct$/i.test(key)) {
    // Only the shares of a city and of the owners are kept as fractions.
    const isFraction = (key === "pct" || Object.hasOwn(FIELD_LABELS, key)) && Math.abs(Number(value)) <= 1;
    return `${Math.round(Number(value) * (isFraction ? 1000 : 10)) / 10}%`;
  }
  if (typeof value === "boolean") return value ? "да" : "нет";
  const words = wordsFor(entity, key) ?? VALUES_OF[key];
  if (Array.isArray(value)) {
    const titles = key === "cities" ? Object.fromEntries(cities.map(({ code, title }) => [code, title])) : words;
    const names = value.map(nameIn).map((name) => labelIn(titles ?? {}, name) ?? name);
    if (!value.length) return "пусто";
    return names.every(Boolean) && names.length <= MOST_NAMES ? names.join(", ") : `${value.length} знач.`;
  }
  if (isRecord(value)) {
    const parts = Object.keys(value).filter((part) => isForPeople(part) && hasWord(part));
    const told = parts.map((part) => valueText(part, value[part], telling)).join(", ");
    return nameIn(value) || told || OTHER_DATA.afterText;
  }
  const text = String(value);
  const known = labelIn(words ?? VALUES, text);
  if (key === "month") return monthLabelRu(text);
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

/** Whatever else has changed of it. */
function isSameItem(one: unknown, other: unknown): boolean {
  const name = nameIn(one);
  if (!name) return isCanonicallyEqual(one, other);
  return name === nameIn(other) && asRecord(one).id === asRecord(other).id;
}

function without(list: unknown, other: unknown): unknown {
  if (!Array.isArray(list) || !Array.isArray(other) || Math.max(list.length, other.length) <= MOST_NAMES) return list;
  const own = list.filter((item) => !other.some((one) => isSameItem(one, item)));
  return own.length ? own : undefined;
}

const recordsIn = (value: unknown): Body[] => (Array.isArray(value) ? value.filter(isRecord) : []);

/** Of each that stays in a list, what differs: «Анна Ветрова · Точка». */
function rowsWithin(field: string, was: unknown, is: unknown, telling: Telling): AuditDiffRow[] {
  const earlier = recordsIn(was);
  return recordsIn(is).flatMap((item) => {
    const name = nameIn(item);
    const old = earlier.find((each) => isSameItem(each, item));
    const changed = old ? changedFields(old, item).filter(hasWord) : [];
    return changed.map((key) => ({
      field: `${field}.${item.id ?? name}.${key}`,
      label: `${name} · ${rowLabel(key)}`,
      kind: "changed",
      beforeText: valueText(key, old?.[key], telling),
      afterText: valueText(key, item[key], telling),
    }));
  });
}

/** Nothing when the client's own words do for every field that matters. A change of other fields alone is still told. */
export function readyRows(
  before: Body | undefined,
  after: Body | undefined,
  telling: Telling = {},
): AuditDiffRow[] | undefined {
  const changed = changedFields(before, after);
  const labelOf = (key: string) => rowLabel(key, telling.entity);
  // The client shows a date as it is stored.
  const isMoved = (key: string) => [before?.[key], after?.[key]].every((date) => isCalendarDate(String(date)));
  const needsWords = (key: string) =>
    labelOf(key) !== fieldLabel(key) || wordsFor(telling.entity, key) !== undefined || isMoved(key);
  if (before && after && !changed.some(hasWord)) return [OTHER_DATA];
  if (!changed.some(needsWords)) return undefined;
  const kind = !before ? "added" : after ? "changed" : "removed";
  const rows = changed.filter(hasWord).flatMap((field): AuditDiffRow[] => {
    const [was, is] = [before?.[field], after?.[field]];
    const old = before && valueText(field, without(was, is), telling);
    const next = after && valueText(field, without(is, was), telling);
    // Of a record that is new or gone, what it was not says nothing.
    if (!(before && after) && ["нет", "0", OTHER_DATA.afterText].includes(old ?? next ?? "")) return [];
    const within = rowsWithin(field, was, is, telling);
    if (old === next && within.length) return within;
    const [beforeText, afterText] =
      old === next ? [OTHER_DATA.beforeText, OTHER_DATA.afterText] : [old ?? "не было", next ?? "удалено"];
    // Beside a bare code the client would take its own word for it.
    const isWorded = wordsFor(telling.entity, field) !== undefined;
    const sides = { ...(before && { before: before[field] ?? null }), ...(after && { after: after[field] ?? null }) };
    return [{ field, label: labelOf(field), kind, ...(!isWorded && sides), beforeText, afterText }, ...within];
  });
  return rows.slice(0, MOST_ROWS);
}
