import type { AppearancePrefs } from "../contracts/appearance";
import { asRecord } from "./parse";
import { readStoredJson, writeStoredJson } from "./storage";

export const PREFS_KEY = "tk:prefs";

/** Whose mirrored keys the device holds. */
export const PREFS_OWNER = "tarkel:prefs-owner";
/** Added to the owner's name while the device holds only a part of their preferences: it must never be sent in place of all. */
export const HALF_COPY = ":half";
/** Changes that may not have reached the owner's account yet, by key. */
export const UNSENT_PREFS = "tarkel:prefs-unsent";

/** Which changed sums this device's people were told of. It goes when they sign out. */
export const SUMS_TOLD = "tk:sum-changes-told";

/** Layout, choices and notes, which the account keeps too. */
export const isMirrored = (key: string) => /^(tq:|tk:blocks:|tk:prefs$)/.test(key);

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
