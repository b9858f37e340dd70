import type { AppearancePrefs } from "../contracts/appearance";
import { asRecord } from "./parse";
import { readStoredJson, writeStoredJson } from "./storage";

export const PREFS_KEY = "tk:prefs";

export function readPrefs(): AppearancePrefs {
  return asRecord(readStoredJson(PREFS_KEY));
}

/** Answers whether the device took the record. */
export function writePrefs(prefs: AppearancePrefs | null | undefined): boolean {
  return writeStoredJson(PREFS_KEY, asRecord(prefs));
}

/** Changes the given fields and keeps the others; `undefined` removes a field. */
export function changePrefs(change: AppearancePrefs): boolean {
  return writePrefs({ ...readPrefs(), ...change });
}
