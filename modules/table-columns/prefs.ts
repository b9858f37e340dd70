import { asRecord } from "../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../lib/storage";

/** Columns go by their position, counted from 1. */
export interface TableColumnPrefs {
  hidden?: number[];
  /** Once there is one width, there is one for every column. */
  widths?: Record<string, number>;
  scale?: number;
  /** The width of the table's scroll box. */
  boxW?: number;
}

export const MIN_COLUMN_WIDTH = 44;

/** Keys of this family follow the account. */
const storageKey = (key: string) => `tq:cols:${key}`;
const isPositive = (value: unknown): value is number => typeof value === "number" && value > 0;

function withinScale(scale: number): number {
  return Math.min(1.4, Math.max(0.6, Math.round(scale * 10) / 10));
}

/** Read at every use. What is stored goes into a style sheet, so only numbers are let through. */
export function readPrefs(key: string): TableColumnPrefs {
  const { hidden, widths, scale, boxW } = asRecord(readStoredJson(storageKey(key)));
  const prefs: TableColumnPrefs = {};
  if (Array.isArray(hidden)) prefs.hidden = hidden.filter(isPositive);
  for (const [position, width] of Object.entries(asRecord(widths))) {
    if (/^\d+$/.test(position) && isPositive(width)) prefs.widths = { ...prefs.widths, [position]: width };
  }
  if (isPositive(scale)) prefs.scale = withinScale(scale);
  if (isPositive(boxW)) prefs.boxW = boxW;
  return prefs;
}

export function writePrefs(key: string, prefs: TableColumnPrefs): void {
  writeStoredJson(storageKey(key), prefs);
}

export function withScaleStep(prefs: TableColumnPrefs, step: number): TableColumnPrefs {
  return { ...prefs, scale: withinScale((prefs.scale ?? 1) + step * 0.1) };
}

export function withShown(prefs: TableColumnPrefs, position: number, shown: boolean): TableColumnPrefs {
  const others = (prefs.hidden ?? []).filter((hidden) => hidden !== position);
  return { ...prefs, hidden: shown ? others : [...others, position] };
}
