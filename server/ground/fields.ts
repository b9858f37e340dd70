// Readers of request fields: each gives a value that may be stored, or refuses the request.
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { isCalendarDate } from "../../lib/domain/dates";
import { MAX_AMOUNT } from "../../lib/domain/money";
import { validatePhone } from "../../lib/domain/phone";
import { SHORTEST_REASON } from "../../lib/domain/reasons";
import { asNumber, asText, isRecord } from "../../lib/parse";
import { conflict } from "./conflict";
import { type Body, Refusal } from "./http";

/** A slip of a digit must not open a day in the year 202 or 9999. */
const THIS_CENTURY = /^20\d\d-/;

export function readDate(value: unknown): string {
  const date = asText(value);
  if (!isCalendarDate(date) || !THIS_CENTURY.test(date)) throw new Refusal(400, "Укажи существующую дату");
  return date;
}

export function readMonth(value: unknown): string {
  const month = asText(value);
  if (!isCalendarDate(`${month}-01`) || !THIS_CENTURY.test(month)) throw new Refusal(400, "Укажи существующий месяц");
  return month;
}

/** A time of the day, "HH:MM". */
export function isClockTime(text: string): boolean {
  return /^([01]\d|2[0-3]):[0-5]\d$/.test(text);
}

export function readTime(value: unknown): string {
  const time = asText(value);
  if (!isClockTime(time)) throw new Refusal(400, "Укажи время в виде ЧЧ:ММ");
  return time;
}

/** NaN for all but a number and its plain decimal text: `Number` would also take "0x10" and "1e3". */
export function decimalOf(value: unknown): number {
  const isPlain = typeof value !== "string" || /^-?\d+(\.\d+)?$/.test(value.trim());
  return isPlain ? asNumber(value, Number.NaN) : Number.NaN;
}

export function readWhole(value: unknown, label: string, least = 0, most = MAX_AMOUNT): number {
  const number = decimalOf(value);
  if (Number.isInteger(number) && number >= least && number <= most) return number;
  throw new Refusal(400, `${label}: нужно целое число от ${least} до ${most.toLocaleString("ru-RU")}`);
}

/** Whole units of a sum that may come with its small coins. */
export function readRounded(value: unknown, label: string): number {
  return readWhole(Math.round(decimalOf(value)), label);
}

/** Not trimmed: after a lost reply the client recognises its own write by comparing the texts. */
export function readText(value: unknown, label: string, maxLength = 200): string {
  const text = asText(value);
  if (text.length > maxLength) throw new Refusal(400, `${label}: не длиннее ${maxLength} символов`);
  return text;
}

/** The one that is `stored` passes, or nothing else of its record could be saved. */
export function readPhone(value: unknown, stored = ""): string {
  const phone = validatePhone(readText(value, "Телефон", 40));
  if (phone.ok || phone.value === stored.trim()) return phone.value;
  throw new Refusal(400, phone.error);
}

export function readChoice<const Choice extends string>(
  value: unknown,
  label: string,
  choices: readonly Choice[],
): Choice {
  const choice = choices.find((known) => known === value);
  if (choice === undefined) throw new Refusal(400, `${label}: выбери значение из списка`);
  return choice;
}

/** The records of a list; none when it is left out. */
export function readRecords(value: unknown, label: string, most = 200): Body[] {
  const list = value ?? [];
  if (Array.isArray(list) && list.length <= most && list.every(isRecord)) return list;
  throw new Refusal(400, `${label}: нужен список не длиннее ${most} записей`);
}

export function readReason(value: unknown, minLength = SHORTEST_REASON): string {
  const reason = readText(value, "Причина", 1000).trim();
  if (reason.length < minLength) throw new Refusal(422, "Укажи причину изменения", { code: "REASON_REQUIRED" });
  return reason;
}

/** Undefined when the client holds no revision. */
export function readRevision(value: unknown): number | undefined {
  return (value ?? "") === "" ? undefined : readWhole(value, "Ревизия", 0, Number.MAX_SAFE_INTEGER);
}

/** For a write's `guard`. A client that sends no revision is not held to one. */
export function demandRevision(expected: unknown, current: number, message: string, fields: Body = {}): void {
  if ((readRevision(expected) ?? current) === current) return;
  throw conflict(message, { revision: current, ...fields });
}

/**
 * The same for values without a revision: `before` is what the form showed when it was opened. If the server holds `wanted`
 * already, an earlier attempt has arrived without its answer, and that is no conflict.
 */
export function demandUnmoved(
  { before }: Body,
  present: object,
  wanted: object,
  current: object,
  lastChange: Body = {},
): void {
  if (before === undefined || isCanonicallyEqual(before, present) || isCanonicallyEqual(wanted, present)) return;
  throw conflict("Другой руководитель уже изменил эти значения. Проверь поля и сохрани снова.", {
    current,
    ...lastChange,
  });
}

/**
 * A form may send its whole record. If it names in `before` what its person has changed, with the values that it had shown, the
 * rest is no change: somebody else may have set it meanwhile.
 */
export function correctionIn<Fields extends object>(sent: Fields, before: unknown): Partial<Fields> {
  if (!isRecord(before)) return sent;
  return Object.fromEntries(Object.entries(sent).filter(([name]) => name in before)) as Partial<Fields>;
}
