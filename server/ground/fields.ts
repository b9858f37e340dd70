// Readers of request fields: each gives a value that may be stored, or refuses the request.
import { isCalendarDate } from "../../lib/domain/dates";
import { asNumber, asText } from "../../lib/parse";
import { Refusal } from "./http";

const MAX_AMOUNT = 100_000_000;

export function readDate(value: unknown): string {
  const date = asText(value);
  if (!isCalendarDate(date)) throw new Refusal(400, "Укажи существующую дату");
  return date;
}

export function readMonth(value: unknown): string {
  const month = asText(value);
  if (!/^\d{4}-(0[1-9]|1[0-2])$/.test(month)) throw new Refusal(400, "Укажи существующий месяц");
  return month;
}

export function readWhole(value: unknown, label: string, least = 0, most = MAX_AMOUNT): number {
  const number = asNumber(value, Number.NaN);
  if (Number.isInteger(number) && number >= least && number <= most) return number;
  throw new Refusal(400, `${label}: нужно целое число от ${least} до ${most.toLocaleString("ru-RU")}`);
}

/** Not trimmed: after a lost reply the client recognises its own write by comparing the texts. */
export function readText(value: unknown, label: string, maxLength = 200): string {
  const text = asText(value);
  if (text.length > maxLength) throw new Refusal(400, `${label}: не длиннее ${maxLength} символов`);
  return text;
}

export function readReason(value: unknown, minLength = 3): string {
  const reason = readText(value, "Причина", 1000).trim();
  if (reason.length < minLength) throw new Refusal(422, "Укажи причину изменения", { code: "REASON_REQUIRED" });
  return reason;
}

/** Undefined when the client holds no revision. */
export function readRevision(value: unknown): number | undefined {
  return (value ?? "") === "" ? undefined : readWhole(value, "Ревизия", 0, Number.MAX_SAFE_INTEGER);
}
