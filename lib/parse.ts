/** For data that enters from outside: replies, stored records, messages of other tabs. */

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export function asRecord(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

/** The records of a list; anything else in it, and anything that is no list, counts as nothing. */
export function asRecords(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

export function asText(value: unknown): string {
  return typeof value === "string" || typeof value === "number" ? String(value) : "";
}

export function asNumber(value: unknown, fallback = 0): number {
  const number = typeof value === "string" && value.trim() ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : fallback;
}

/** Null for what is no number: a figure that is not known is no zero. */
export function asFigure(value: unknown): number | null {
  const figure = asNumber(value, Number.NaN);
  return Number.isNaN(figure) ? null : figure;
}

/** The named figures of a record. What it lacks is 0. */
export function asNumbers<Name extends string>(record: unknown, names: readonly Name[]): Record<Name, number> {
  const source = asRecord(record);
  return Object.fromEntries(names.map((name) => [name, asNumber(source[name])])) as Record<Name, number>;
}

/** All members of a record that are figures. */
export function numbersIn(record: unknown): Record<string, number> {
  const members = Object.entries(asRecord(record)).filter(([, value]) => asFigure(value) !== null);
  return Object.fromEntries(members.map(([name, value]) => [name, asNumber(value)]));
}

/** The texts of a list; anything else in it, and anything that is no list, counts as nothing. */
export function asTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.map(asText).filter(Boolean) : [];
}

/** The first that is a text and not empty: servers name the same thing in several ways. */
export function firstText(...values: unknown[]): string {
  return values.map((value) => asText(value).trim()).find(Boolean) ?? "";
}

export function mapValues<Value>(record: unknown, parse: (value: unknown) => Value): Record<string, Value> {
  return Object.fromEntries(Object.entries(asRecord(record)).map(([name, value]) => [name, parse(value)]));
}

const ID = /(^i|_i|I)d$/;

/** Some servers number their records, and the page finds them by the texts of its marks. A baseline stays as it came. */
export function withTextIds<Value>(value: Value): Value {
  if (Array.isArray(value)) return value.map(withTextIds) as Value;
  if (!isRecord(value)) return value;
  const members = Object.entries(value).map(([name, member]) => {
    if (/^_?offline/.test(name)) return [name, member];
    return [name, ID.test(name) && typeof member === "number" ? String(member) : withTextIds(member)];
  });
  return Object.fromEntries(members);
}

export function parseJson(text: string | null): unknown {
  try {
    return JSON.parse(text ?? "null");
  } catch {
    return null;
  }
}

const BROWSERS_OWN = [TypeError, RangeError, ReferenceError, SyntaxError, DOMException];

/** With a fallback nobody has to read «Cannot read properties of undefined»: that text is for the console. */
export function errorMessage(error: unknown, fallback = ""): string {
  const message = error instanceof Error ? error.message : "";
  const isForConsole = !/[а-яё]/i.test(message) && BROWSERS_OWN.some((kind) => error instanceof kind);
  return isForConsole && fallback ? fallback : message || fallback;
}

/** A whole number from 0 up, as a number and not as its text. */
export function isCount(value: unknown): value is number {
  return typeof value === "number" && Number.isSafeInteger(value) && value >= 0;
}
