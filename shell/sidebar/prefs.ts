// How a person has set the sidebar up. The preference sync carries the record to their other devices.
import { asRecord } from "../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../lib/storage";

export const SIDEBAR_KEY = "tq:sidebar:v1";
export const MODES = ["expanded", "compact", "auto"] as const;

export interface SidebarPrefs {
  mode: (typeof MODES)[number];
  hidden: string[];
  /** Over all groups; an entry that is not listed comes after the listed ones of its group. */
  order: string[];
}

export const isProtected = (route: string) => route === "home";

function routesIn(list: unknown): string[] {
  const routes = Array.isArray(list) ? list.filter((route) => route && typeof route === "string") : [];
  return [...new Set<string>(routes)];
}

function normalised(record: unknown): SidebarPrefs {
  const { mode, hidden, order } = asRecord(record);
  return {
    mode: MODES.find((known) => known === mode) ?? "expanded",
    hidden: routesIn(hidden).filter((route) => !isProtected(route)),
    order: routesIn(order),
  };
}

/** What applies now, also where the device stores nothing. */
let current = normalised(readStoredJson(SIDEBAR_KEY));

export const sidebarPrefs = () => current;

export function readSidebarPrefs(): void {
  current = normalised(readStoredJson(SIDEBAR_KEY));
}

export function writeSidebarPrefs(change: Partial<SidebarPrefs>): void {
  current = normalised({ ...current, ...change });
  writeStoredJson(SIDEBAR_KEY, current);
}
