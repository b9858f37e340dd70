/*
 * Runtime type guards for values whose shape is unknown, such as parsed replies or stored records.
 * The small tests on single values are passed into the list and record tests, which run them on
 * each element or named field and narrow the type.
 */
import { isRecord } from "../../../lib/parse";

export type Fields = Record<string, unknown>;

export function isText(value: unknown): value is string {
  return typeof value === "string";
}

export function isTexts(value: unknown): value is string[] {
  return Array.isArray(value) && value.every(isText);
}

export function isFiniteNumber(value: unknown): value is number {
  // Number.isFinite converts nothing, so "5", NaN and Infinity all fail.
  return Number.isFinite(value);
}

export function isScalar(value: unknown): value is string | number | boolean {
  return isText(value) || typeof value === "number" || typeof value === "boolean";
}

export function isDay(value: unknown): value is string {
  // Checks the shape and not the calendar: "2026-99-99" passes.
  return isText(value) && /^\d{4}-\d\d-\d\d$/.test(value);
}

export function areRows(value: unknown, each: (row: Fields) => boolean = () => true): value is Fields[] {
  return Array.isArray(value) && value.every((row) => isRecord(row) && each(row));
}

/** Whether the value is a record in which every named field passes the test. */
export function has(value: unknown, keys: string, test: (field: unknown) => boolean): value is Fields {
  return isRecord(value) && keys.split(" ").every((key) => test(value[key]));
}
