/*
 * Turns stored status codes, dates and server times into display text, falling back to an empty
 * string or the original text rather than throwing on an unknown value.
 */
import { dottedDate, isIsoDate, parseTimestamp } from "../../../../lib/domain/dates";
import { POST_STATUS_META } from "../../../../lib/domain/post-statuses";
import { SHIFT_STATUS_MAP } from "../../../../lib/domain/shift-board";
import { EMP_STATUS_MAP } from "../../../../lib/domain/staff-tables";
import { INV_STATUS_MAP } from "../../../../lib/domain/stock-tables";
import { TASK_STATUSES } from "../../../../lib/domain/task-words";
import { asText } from "../../../../lib/parse";

/**
 * Pairs an operation name prefix with its message; "as const" keeps it a two-element tuple, the
 * shape waitsForOwn takes in a form design.
 */
export const ownChange = (operations: string) =>
  [
    operations,
    "Предыдущая правка этой записи ожидает сверки. Обновите сохранённый раздел перед следующей правкой",
  ] as const;

type Words = Readonly<Record<string, { label: string } | undefined>>;

const STATUS_WORDS: Readonly<Record<string, Words | undefined>> = {
  employees: EMP_STATUS_MAP,
  inventory: INV_STATUS_MAP,
  posts: POST_STATUS_META,
  shifts: SHIFT_STATUS_MAP,
  tasks: TASK_STATUSES,
};

/** As the domain's own screen says it. A code without words is a sign for machines. */
export function statusWord(domain: string, code: unknown): string {
  return STATUS_WORDS[domain]?.[asText(code)]?.label ?? "";
}

/** «26.12.2026». Any other text stays. */
export function dateText(date: unknown): string {
  const text = asText(date);
  return isIsoDate(text) ? dottedDate(text) : text;
}

/** A server's time on this device's clock. */
export function momentText(stamp: unknown): string {
  // A bare date skips the timestamp parser so that no clock time is added: "2026-12-26" comes out
  // as "26.12.2026". Text the parser gives null for also goes to dateText and stays unchanged.
  const moment = isIsoDate(asText(stamp)) ? null : parseTimestamp(asText(stamp));
  return moment?.toLocaleString("ru-RU") ?? dateText(stamp);
}
