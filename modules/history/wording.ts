// Names for what an event belongs to and leads to.
import type { AuditEvent } from "../../contracts/history";
import { cleanText } from "../../lib/domain/audit/values";
import { asRecord } from "../../lib/parse";

/**
 * The order decides: a target with both a `checkId` and a `shiftId` is called «Чек» and opens as
 * one, because the first id found wins.
 */
const RECORDS = [
  ["checkId", "Чек", "Открыть чек"],
  ["expenseId", "Расход", "Открыть расход"],
  ["saleId", "Допродажа", "Открыть допродажу"],
  ["shiftId", "Выход", "Открыть выход"],
  ["businessDayId", "Рабочий день", "Открыть день"],
] as const;

/**
 * Used when the target holds none of the ids above but does tell its type.
 */
const PLACES: Readonly<Record<string, string>> = {
  business_day: "Открыть день",
  inventory: "Открыть инвентарь",
  equipment: "Открыть инвентарь",
  task: "Открыть задачу",
  employee: "Открыть сотрудника",
};

/**
 * Keys are in lower case, as `sourceOf` lowers the source before looking; an unknown source gives
 * an empty text.
 */
const SOURCES: Readonly<Record<string, string>> = {
  crm: "CRM",
  android: "Приложение",
  app: "Приложение",
  telegram: "Telegram",
  import: "Импорт",
  system: "Система",
};

const LONGEST_ID = 8;

/** «Выход #4821». */
export function recordLabelOf({ target, presentation }: AuditEvent): string {
  const where = asRecord(target);
  // A label that came with the event beats any built here.
  const own = cleanText(where.recordLabel || where.record_label);
  if (own) return own;
  const [key, name] = RECORDS.find(([id]) => cleanText(where[id])) ?? [
    "entityId",
    cleanText(presentation?.entityLabel, "Запись"),
  ];
  // An id of 8 characters is shown whole, while «123456789» becomes «12345678…». Without an id the
  // result is empty, and the row then shows no record.
  const id = cleanText(where[key]);
  return id && `${name} #${id.slice(0, LONGEST_ID)}${id.length > LONGEST_ID ? "…" : ""}`;
}

/**
 * From the exact to the vague: the record by its id, then the type of the target, then a general
 * wording, so the button is never without a label.
 */
export function openLabelOf({ target }: AuditEvent): string {
  const where = asRecord(target);
  const record = RECORDS.find(([id]) => where[id]);
  return record?.[2] ?? PLACES[cleanText(where.entityType)] ?? "Открыть место";
}

export function sourceOf({ detail, source }: AuditEvent): string {
  // The source in the details goes before the event's own.
  return SOURCES[cleanText(asRecord(detail).source || source).toLowerCase()] ?? "";
}

export function reasonOf({ detail, presentation }: AuditEvent): string {
  const { reason, comment } = asRecord(detail);
  // Each candidate is cleaned before it is judged, so one that comes out empty gives way to the
  // next.
  return cleanText(presentation?.reason) || cleanText(reason) || cleanText(comment);
}
