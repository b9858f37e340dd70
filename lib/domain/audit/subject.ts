// What an event is about: the record in one line, the headline, the working date, and how it is drawn.
import type { AuditEvent } from "../../../contracts/history";
import { asRecord, isRecord } from "../../parse";
import { cityTimezoneByCode } from "../city";
import { cityDateIso, dottedDate, isIsoDate, parseTimestamp } from "../dates";
import { actionLabel, entityLabel } from "./actions";
import { type Cities, cityCodeOf, cityMoney, KIND_LABELS, labelIn } from "./display";
import { addonSaleSides, isAddonSaleAction, MONEY_FIELDS, numericChange, STOCK_FIELDS } from "./sides";
import { cleanText, firstOf, isSet } from "./values";

/** An event of an older log may lack any of these. */
export type ToldEvent = Pick<AuditEvent, "action" | "city"> & Partial<AuditEvent>;

/**
 * Within one record the earlier key wins, so the order of each list below is its preference.
 */
const EMPLOYEE = ["employeeName", "employee_name", "employee", "fullName", "full_name"];
const POINT = ["locationName", "location_name", "pointName", "point_name", "point"];
const CATEGORY = ["categoryName", "category_name", "category"];
const NAME = ["name", "title"];
const REMARK = ["comment", "note", "title", "name"];
const PRODUCT = ["productName", "product_name", "product", "name"];
const DATE = ["businessDate", "business_date", "date"];
const SALE_TOTAL = ["grossMinor", "gross_minor", "totalMinor", "total_minor"];

/**
 * In UTF-16 units; a longer remark is cut there without an ellipsis.
 */
const LONGEST_REMARK = 90;

/** «05.07.2026»; what is no date stays as it is. */
export function dateText(value: unknown): string {
  // Only the first ten characters are tested, so "2026-07-05T12:30" also gives 05.07.2026.
  const text = cleanText(value);
  return isIsoDate(text.slice(0, 10)) ? dottedDate(text.slice(0, 10)) : text;
}

/**
 * Other actions get an empty object, so callers can read both sides without asking what kind of
 * event it is.
 */
function salesOf({ action, detail }: ToldEvent) {
  return isAddonSaleAction(action) ? addonSaleSides(action, asRecord(detail)) : {};
}

/** The subject's parts, the most telling first. */
function subjectParts(event: ToldEvent, cities: Cities): string[] {
  const detail = asRecord(event.detail);
  const [action, entity] = [cleanText(event.action), cleanText(event.entity)];
  const sales = salesOf(event);
  // The order decides which wording wins: the sides of a sale come first because their field names
  // are already unified, then the new state before the old one. A deleted record has no new state
  // and is described by what it was. The detail itself is the last resort.
  const sources = [sales.after, sales.before, detail.after, detail.before, detail].filter(isRecord);
  // Goes record by record, not key by key: any usable key of an earlier record beats a better key
  // of a later one. An empty text means that nobody told it.
  const told = (keys: readonly string[]): string => {
    for (const source of sources) {
      const text = keys.map((key) => cleanText(source[key])).find(Boolean);
      if (text) return text;
    }
    return "";
  };
  // Takes hundredths: 150000 is shown as 1500. A missing sum gives an empty text, which is dropped
  // when the parts are joined, while 0 still counts as a sum.
  const sum = (minor: unknown) => (isSet(minor) ? cityMoney(Number(minor) / 100, event, cities) : "");
  const minor = asRecord(detail.after).amountMinor ?? asRecord(detail.before).amountMinor;
  const quoted = (text: string) => text && `«${text.slice(0, LONGEST_REMARK)}»`;
  const date = dateText(told(DATE));

  if (action.startsWith("work_day.shift") || entity === "work_shift") {
    return [told(EMPLOYEE) || "Сотрудник не указан", date, told(POINT)];
  }
  if (/^(photo_)?check\./.test(action) || entity === "photo_check") {
    return [told(EMPLOYEE) || "Чек без сотрудника", date, told(POINT)];
  }
  if (isAddonSaleAction(action) || entity === "addon_sale") {
    // Each record offers its first filled total, and the first record that has one wins.
    const total = sources.map((source) => firstOf(source, SALE_TOTAL)).find(isSet);
    return [told(EMPLOYEE) || "Фотограф не указан", told(PRODUCT) || "Товар не указан", sum(total), date];
  }
  if (action.startsWith("expense.") || entity === "expense") {
    // The plain amount of the detail is handed over undivided, unlike the sum in hundredths, and
    // is used only when neither side has the latter.
    const amount = sum(minor) || (isSet(detail.amount) ? cityMoney(detail.amount, event, cities) : "");
    const category = told(CATEGORY) || labelIn(KIND_LABELS, told(["kind"])) || "Без категории";
    return [category, amount, quoted(told(REMARK)), date];
  }
  if (entity === "employee_bonus") {
    // The name comes from the target, not from the detail, and has no substitute text; without it
    // the line starts with the sum.
    return [cleanText(asRecord(event.target).employeeName), sum(minor), quoted(told(["reason"]))];
  }
  if (entity === "audit_review") {
    const { employeeName, recordLabel, businessDate } = asRecord(event.target);
    const record = [cleanText(employeeName), cleanText(recordLabel)].filter(Boolean);
    // The set keeps a label equal to the employee's name from being told twice. With neither of
    // them, the general naming below takes over.
    if (record.length) return [...new Set(record), dateText(businessDate)];
  }
  const name = told(EMPLOYEE) || told(NAME) || told(REMARK);
  return [name || date || cleanText(event.presentation?.entityLabel) || entityLabel(entity)];
}

/** «Анна Ветрова · 16.07.2026 · Пирс». */
function subjectOf(event: ToldEvent, cities: Cities): string {
  return subjectParts(event, cities).filter(Boolean).join(" · ");
}

/**
 * These are looked up before anything else and get no subject, so the detail of such an event does
 * not affect its headline.
 */
const FIXED_HEADLINES: Readonly<Record<string, string>> = {
  "inventory.audit_start": "Ревизия начата",
  "inventory.audit_finish": "Ревизия завершена",
  "inventory.audit_done": "Позиция проверена",
  "work_day.reopen": "Повторно открыли рабочий день",
};

/**
 * Used when no change of a number gave a more telling headline; they take precedence over the
 * general action label.
 */
const HEADLINES: Readonly<Record<string, string>> = {
  "addon_sale.create": "Добавили допродажу",
  "addon_sale.correct": "Исправили допродажу",
  "addon_sale.delete": "Удалили допродажу",
  "inventory.delete": "Удалили",
  "equipment.delete": "Удалили",
  "work_day.shift_edit": "Изменили выход",
};

function headlineWords(event: ToldEvent): string {
  const { action } = event;
  // Zero stands both for "unchanged" and for "not known", as numericChange reports only a real
  // difference. A quantity going from 5 to 3 gives -2.
  const stock = numericChange(event, STOCK_FIELDS)?.delta ?? 0;
  const money = numericChange(event, MONEY_FIELDS)?.delta ?? 0;
  if (action === "inventory.audit_adjust") return stock < 0 ? "Недостача по ревизии" : "Корректировка по ревизии";
  if (action === "inventory.upsert") {
    if (stock) return stock < 0 ? "Уменьшили остаток" : "Увеличили остаток";
    // Reached only when no difference in stock was found. A record that had an earlier state goes
    // on to the general label instead.
    if (!isSet(asRecord(event.detail).before)) return "Добавили в инвентарь";
  }
  if (action === "work_day.shift_edit" && money) return money < 0 ? "Уменьшили сбор" : "Увеличили сбор";
  // An older event with prev 1500 and amount 1200 is read as two sides too, so its difference of
  // -300 makes this a decrease.
  if (/^(photo_)?check\.edit$/.test(action) && money) return money < 0 ? "Уменьшили чек" : "Увеличили чек";
  return HEADLINES[action] ?? actionLabel(action, event.detail);
}

/** «Уменьшили сбор» and «Анна Ветрова · 16.07.2026»; some headlines say all in their words. */
export function headlineParts(event: ToldEvent, cities: Cities): { words: string; subject: string } {
  const fixed = FIXED_HEADLINES[event.action];
  if (fixed) return { words: fixed, subject: "" };
  const words = headlineWords(event);
  return { words: words.charAt(0).toUpperCase() + words.slice(1), subject: subjectOf(event, cities) || "запись" };
}

export function headlineOf(event: ToldEvent, cities: Cities): string {
  const { words, subject } = headlineParts(event, cities);
  // An empty subject leaves out the colon as well.
  return subject ? `${words}: ${subject}` : words;
}

/** The working day that the record belongs to, else the city's calendar day of the change; empty without either. */
export function businessDateOf(event: ToldEvent, cities: Cities): string {
  // Gives the leading ISO date of a value, or an empty text, so that the callers can go on to the
  // next source.
  const dayOf = (value: unknown) => (isIsoDate(String(value ?? "").slice(0, 10)) ? String(value).slice(0, 10) : "");
  const target = asRecord(event.target);
  const declared = dayOf(target.businessDate || target.business_date);
  if (declared) return declared;
  const detail = asRecord(event.detail);
  const { after, before } = salesOf(event);
  // The first non-empty candidate decides, the detail's own day going before those of the sides.
  // If it is no date, the moment of the change is used.
  const candidates = [
    detail.business_date,
    detail.businessDate,
    detail.date,
    after?.businessDate,
    before?.businessDate,
    asRecord(detail.after).date,
    asRecord(detail.before).date,
  ];
  const told = dayOf(candidates.find(Boolean));
  const moment = parseTimestamp(event.ts);
  // The zone matters near midnight: 20:00 UTC on 31 July is already 1 August in Vladivostok.
  return told || (moment ? cityDateIso(zoneOf(event, cities), moment) : "");
}

export function zoneOf(event: Pick<AuditEvent, "city">, cities: Cities): string {
  return cityTimezoneByCode(cities, cityCodeOf(event, cities));
}

/** Whether a critical change belongs on the strip of that screen, which shows this day. */
export function belongsToStrip(
  kind: "workday" | "inventory",
  event: ToldEvent,
  shown: { dayId?: string | number | null; date?: string },
  cities: Cities,
): boolean {
  // Stock is not tied to a day, so what is shown on the screen plays no part here.
  if (kind === "inventory") return /^(inventory|equipment)\./.test(event.action);
  if (!/^(work_day|check|photo_check|addon_sale)\./.test(event.action)) return false;
  // Without the first check, a missing day id and a missing record id would both become
  // "undefined" and match. Comparing as text lets 42 equal "42".
  const isOfDay = Boolean(shown.dayId) && String(shown.dayId) === String(event.entity_id);
  // Another record of the same day, such as a check, has its own id and is matched by date. With
  // no date shown, everything of these kinds belongs.
  return isOfDay || !shown.date || businessDateOf(event, cities) === shown.date;
}

/**
 * The first match wins, so narrow patterns must stay above wide ones: "inventory.delete" gets the
 * bin, not the package, and "expense.approve" is caught before the general expense icon.
 */
const ICONS: readonly [RegExp, string][] = [
  [/^expense\.(approve|approval$)/, "badge-check"],
  [/^expense\.delete|\.delete$/, "trash-2"],
  [/^expense/, "receipt"],
  [/^payroll/, "banknote"],
  [/^dir_expense/, "briefcase"],
  [/^dir_debt/, "hand-coins"],
  [/^dir_settlement/, "handshake"],
  [/^(dir|rate)_config/, "sliders-horizontal"],
  [/^target/, "target"],
  [/^inventory/, "package"],
  [/^equipment/, "camera"],
  [/^addon_sale/, "package-plus"],
  [/^(photo_)?check/, "receipt"],
  [/^work_day/, "calendar-check"],
];

export function actionIcon(action: string): string {
  return ICONS.find(([actions]) => actions.test(action))?.[1] ?? "activity";
}

const DECISION_TONES: Readonly<Record<string, "good" | "bad">> = { approved: "good", rejected: "bad" };

export function actionTone({ action, detail }: ToldEvent): "good" | "bad" | "warn" | "muted" {
  if (action.endsWith(".delete")) return "bad";
  if (action === "expense.approval") {
    const { to, after } = asRecord(detail);
    // Any other decision, or none at all, is a warning: a missing one becomes the text
    // "undefined", which has no tone of its own.
    return DECISION_TONES[String(to || asRecord(after).approval)] ?? "warn";
  }
  return action.startsWith("expense.approve") || action === "payroll.payout" ? "good" : "muted";
}
