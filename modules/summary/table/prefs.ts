import { asRecord } from "../../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";
import { type Column, LOCKED_COLUMN, SUMMARY_COLUMNS } from "./columns";

/** Personal, and kept on the device: neither key is mirrored to the account. */
const COLUMNS_KEY = "tk:sumcols";
const WIDTHS_KEY = "tk:sumcolw";

const MIN_WIDTH = 44;

/** What other columns already say is left out where the table is narrower than so many of the root's letters. */
const SPARED: readonly [key: string, below: number][] = [
  ["addonCompany", 69],
  ["addonSalary", 65],
  ["addons", 58],
];

export interface ColumnPrefs {
  order: string[];
  /** Nothing until a person has arranged the columns. */
  hidden?: string[];
  widths: Record<string, number>;
}

export const NO_PREFS: ColumnPrefs = { order: [], widths: {} };

function knownKeys(list: unknown): string[] | undefined {
  if (!Array.isArray(list)) return undefined;
  return list.filter((key) => SUMMARY_COLUMNS.some((column) => column.key === key));
}

export function sparedAt(width: number): string[] {
  return SPARED.flatMap(([key, below]) => (width < below ? key : []));
}

export function loadColumnPrefs(): ColumnPrefs {
  const { order, hidden } = asRecord(readStoredJson(COLUMNS_KEY));
  const widths: ColumnPrefs["widths"] = {};
  for (const [key, width] of Object.entries(asRecord(readStoredJson(WIDTHS_KEY)))) {
    if (typeof width === "number" && width >= MIN_WIDTH) widths[key] = width;
  }
  return { order: knownKeys(order) ?? [], hidden: knownKeys(hidden), widths };
}

export function saveColumnPrefs({ order, hidden, widths }: ColumnPrefs): void {
  writeStoredJson(COLUMNS_KEY, { order, hidden });
  writeStoredJson(WIDTHS_KEY, widths);
}

/** A column that the stored order does not know yet comes after those that it does. */
export function orderedColumns({ order }: ColumnPrefs): Column[] {
  const keys = new Set([LOCKED_COLUMN, ...order, ...SUMMARY_COLUMNS.map(({ key }) => key)]);
  return [...keys].flatMap((key) => SUMMARY_COLUMNS.filter((column) => column.key === key));
}

export function isShown({ hidden }: ColumnPrefs, key: string): boolean {
  return key === LOCKED_COLUMN || !hidden?.includes(key);
}

export function withMoved(prefs: ColumnPrefs, moved: string, before: string): ColumnPrefs {
  if (moved === before || before === LOCKED_COLUMN) return prefs;
  const others = orderedColumns(prefs).filter(({ key }) => key !== LOCKED_COLUMN && key !== moved);
  return { ...prefs, order: others.flatMap(({ key }) => (key === before ? [moved, key] : key)) };
}

export function withWidth(prefs: ColumnPrefs, key: string, width: number): ColumnPrefs {
  return { ...prefs, widths: { ...prefs.widths, [key]: Math.max(MIN_WIDTH, Math.round(width)) } };
}
