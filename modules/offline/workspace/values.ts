import { validatePhone } from "../../../lib/domain/phone";
import { SHORTEST_REASON } from "../../../lib/domain/reasons";
import { asText } from "../../../lib/parse";

/** What people type into the forms, read strictly. `label` names the value in the accusative. */

function demandSafe(value: number, message: string): number {
  if (!Number.isSafeInteger(value)) throw new Error(message);
  return value;
}

/** Minor units. A blank between digits is refused: a sum is never guessed at. */
export function money(value: unknown, label: string): number {
  const [, whole = "", fraction = ""] =
    String(value ?? "")
      .trim()
      .replace(",", ".")
      .match(/^(\d+)(?:\.(\d{1,2}))?$/) ?? [];
  if (!whole) throw new Error(`Проверьте ${label}`);
  return demandSafe(Number(whole + fraction.padEnd(2, "0")), "Слишком большая сумма");
}

/** The same without a fraction: the server refuses one hours later, as no screen of money enters any. */
export function wholeMoney(value: unknown, label: string): number {
  const minor = money(value, label);
  if (minor % 100) throw new Error("Введите сумму без копеек");
  return minor;
}

/** Minor units as a field's text. */
export function amount(minor: unknown): string {
  return (Number(minor ?? 0) / 100).toFixed(2);
}

export function integer(value: unknown, label: string): number {
  const text = String(value ?? "").trim();
  const message = `Проверьте ${label}`;
  if (!/^\d+$/.test(text)) throw new Error(message);
  return demandSafe(Number(text), message);
}

/** As the questions on the screens ask for it: without one the server refuses the change, hours after it was made. */
export function reason(typed: string | string[] = "", otherwise = "Укажи причину изменения"): string {
  const text = String(typed).trim();
  if (text.length < SHORTEST_REASON) throw new Error(otherwise);
  return text;
}

/** The `stored` one passes, or nothing else could be saved. */
export function phone(typed: unknown, stored?: unknown, country?: string): string {
  const { ok, value, error } = validatePhone(typed, country);
  if (!ok && value !== asText(stored).trim()) throw new Error(error);
  return value;
}

export function month(value: unknown): string {
  const text = String(value ?? "");
  if (!/^\d{4}-(0[1-9]|1[0-2])$/.test(text)) throw new Error("Выберите месяц");
  return text;
}

export function lines(value: unknown): string[] {
  return String(value ?? "")
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
}
