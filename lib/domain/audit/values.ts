// Values of a logged record. The log has used several shapes, so the same fact can stand under several names.
import { isRecord } from "../../parse";

/** Fillers that show nothing, and marks that turn the direction of the text. */
const INVISIBLE = /[\u115f\u1160\u200b-\u200f\u202a-\u202e\u2060-\u206f\u3164\uffa0\ufeff]/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
const CONTROL = /[\u0000-\u001f\u007f-\u009f]/g;

/** One line of text that may be shown, or the fallback: for nothing, a spelled-out "null", or bytes read wrongly. */
export function cleanText(value: unknown, fallback = ""): string {
  const text = String(value ?? "");
  if (text.includes("\ufffd")) return fallback;
  const clean = text.replace(INVISIBLE, "").replace(CONTROL, " ").replace(/\s+/g, " ").trim();
  return /^(none|null|undefined)?$/i.test(clean) ? fallback : clean;
}

export function isSet(value: unknown): boolean {
  return value !== undefined && value !== null;
}

/** 0 and false are values. */
export function isFilled(value: unknown): boolean {
  return isSet(value) && value !== "";
}

/** The first filled of the fields, in the order of the keys. */
export function firstOf(record: unknown, keys: readonly string[]): unknown {
  if (!isRecord(record)) return undefined;
  const key = keys.find((each) => Object.hasOwn(record, each) && isFilled(record[each]));
  return key === undefined ? undefined : record[key];
}
