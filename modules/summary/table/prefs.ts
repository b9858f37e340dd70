import { asRecord } from "../../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";
import { type Column, LOCKED_COLUMN, SUMMARY_COLUMNS } from "./columns";

/** Personal, and kept on the device: neither key is mirrored to the account. */
const COLUMNS_KEY = "tk:sumcols";
const WIDTHS_KEY = "tk:sumcolw";

const MIN_WIDTH = 44;

/** The room that all columns need, in the root's letters, and what each of those frees that can be missed most easily. */
const ALL_COLUMNS = 68.5;
const FREED: Readonly<Record<string, number>> = {
  trainee: 2.4,
  referral: 4.4,
  adExpense: 3.2,
  addonCompany: 4.2,
  addonSalary: 3.2,
  // Without it the sheet has narrower gaps, too.
  addons: 6.3,
};
/** What other columns say already, and then what is seldom more than nothing. */
const LEAST_MISSED = ["addonCompany", "addonSalary", "trainee", "referral", "addons"];

export interface ColumnPrefs {
  order: string[];
  /** What a person has unticked. */
  hidden: string[];
  /** What a person has ticked: it shows also where the table has no room for it. */
  shown: string[];
  widths: Record<string, number>;
}

export const NO_PREFS: ColumnPrefs = { order: [], hidden: [], shown: [], widths: {} };

function knownKeys(list: unknown): string[] {
  if (!Array.isArray(list)) return [];
  return list.filter((key) => SUMMARY_COLUMNS.some((column) => column.key === key));
}

/** What is left out of a table that is too narrow for everything: first the columns in which the month has nothing. */
export function sparedAt(width: number, isEmpty: (key: string) => boolean): string[] {
  const candidates = new Set([...Object.keys(FREED).filter(isEmpty), ...LEAST_MISSED]);
  let lacking = ALL_COLUMNS - width;
  return [...candidates].filter((key) => {
    const isSpared = lacking > 0;
    lacking -= FREED[key] ?? 0;
    return isSpared;
  });
}

export function loadColumnPrefs(): ColumnPrefs {
  const { order, hidden, shown } = asRecord(readStoredJson(COLUMNS_KEY));
  const widths: ColumnPrefs["widths"] = {};
  for (const [key, width] of Object.entries(asRecord(readStoredJson(WIDTHS_KEY)))) {
    if (typeof width === "number" && width >= MIN_WIDTH) widths[key] = width;
  }
  return { order: knownKeys(order), hidden: knownKeys(hidden), shown: knownKeys(shown), widths };
}

export function saveColumnPrefs({ widths, ...columns }: ColumnPrefs): void {
  writeStoredJson(COLUMNS_KEY, columns);
  writeStoredJson(WIDTHS_KEY, widths);
}

/** A column that the stored order does not know yet comes after those that it does. */
export function orderedColumns({ order }: ColumnPrefs): Column[] {
  const keys = new Set([LOCKED_COLUMN, ...order, ...SUMMARY_COLUMNS.map(({ key }) => key)]);
  return [...keys].flatMap((key) => SUMMARY_COLUMNS.filter((column) => column.key === key));
}

export function withShown(prefs: ColumnPrefs, key: string, isTicked: boolean): ColumnPrefs {
  const others = (keys: string[]) => keys.filter((each) => each !== key);
  const [hidden, shown] = [others(prefs.hidden), others(prefs.shown)];
  return { ...prefs, ...(isTicked ? { hidden, shown: [...shown, key] } : { hidden: [...hidden, key], shown }) };
}

export function withMoved(prefs: ColumnPrefs, moved: string, before: string): ColumnPrefs {
  if (moved === before || before === LOCKED_COLUMN) return prefs;
  const others = orderedColumns(prefs).filter(({ key }) => key !== LOCKED_COLUMN && key !== moved);
  return { ...prefs, order: others.flatMap(({ key }) => (key === before ? [moved, key] : key)) };
}

export function withWidth(prefs: ColumnPrefs, key: string, width: number): ColumnPrefs {
  return { ...prefs, widths: { ...prefs.widths, [key]: Math.max(MIN_WIDTH, Math.round(width)) } };
}
