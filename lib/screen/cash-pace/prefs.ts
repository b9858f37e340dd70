// Which history the pace is compared with. Home and the analysis share one choice.
import type { CashPacePrefs, PaceMode, PacePeriod } from "../../../contracts/cash-pace";
import type { AppState } from "../../../contracts/state";
import { asRecord } from "../../parse";
import { readStoredJson, writeStoredJson } from "../../storage";

const CASH_PACE_PREFS_EVENT = "tarkel:cash-pace-prefs";
export const MAX_TARGET = 1_000_000_000;

const MODES: readonly PaceMode[] = ["weekday", "all"];
const PERIODS: readonly PacePeriod[] = ["month", "30", "60", "90"];

type PrefsState = Pick<AppState, "profile" | "_cashPacePrefs" | "_cashPacePrefsKey">;

/**
 * Compares as text, so a number such as 30 finds "30". A missing or unknown value gives the
 * fallback, which lets callers pass unchecked input.
 */
function oneOf<Choice extends string>(choices: readonly Choice[], value: unknown, otherwise: Choice): Choice {
  return choices.find((choice) => choice === String(value)) ?? otherwise;
}

/**
 * The first id that is neither null nor undefined names the owner; if it is an empty string, the
 * role is used instead. Characters other than letters, digits, underscore and hyphen become
 * underscores, and the key part ends at 80 characters.
 */
function cashPaceProfileKey({ profile }: PrefsState): string {
  const { id, uid, user_id, telegram_id, employee_id, role, system_role } = asRecord(profile);
  const own = String(id ?? uid ?? user_id ?? telegram_id ?? employee_id ?? "");
  return (own || `role_${role ?? system_role ?? "anonymous"}`).replace(/[^\w-]/g, "_").slice(0, 80);
}

const storageKey = (state: PrefsState) => `tq:cash-pace:${cashPaceProfileKey(state)}`;

/** It never writes: that would queue a save of the account's preferences. */
export function readCashPacePrefs(state: PrefsState): CashPacePrefs {
  const key = storageKey(state);
  // The cache holds only for the profile it was read for. When the key changes, the history is
  // read from storage again and the target starts out empty.
  if (state._cashPacePrefs && state._cashPacePrefsKey === key) return state._cashPacePrefs;
  const { mode, period } = asRecord(readStoredJson(key));
  state._cashPacePrefsKey = key;
  state._cashPacePrefs = { mode: oneOf(MODES, mode, "weekday"), period: oneOf(PERIODS, period, "60"), target: "" };
  return state._cashPacePrefs;
}

/**
 * Spaces between digits are dropped and the amount is rounded to whole units. Zero, negative and
 * unreadable input all become "", the one form of "no target".
 */
function targetText(value: unknown): string {
  const amount = Math.round(Number(String(value ?? "").replace(/\s/g, "")));
  return Number.isFinite(amount) && amount > 0 ? String(Math.min(MAX_TARGET, amount)) : "";
}

export function saveCashPacePrefs(state: PrefsState, next: { [Name in keyof CashPacePrefs]?: unknown }): CashPacePrefs {
  const before = readCashPacePrefs(state);
  const [mode, period] = [oneOf(MODES, next.mode, before.mode), oneOf(PERIODS, next.period, before.period)];
  // Presence of the key decides, not its value: { target: null } clears the target, while leaving
  // the key out keeps the one before.
  const prefs = { mode, period, target: "target" in next ? targetText(next.target) : before.target };
  // The state is updated before the event goes out, so a listener that reads the preferences
  // already gets the new ones.
  state._cashPacePrefs = prefs;
  if ("mode" in next || "period" in next) writeStoredJson(storageKey(state), { mode, period });
  dispatchEvent(new CustomEvent(CASH_PACE_PREFS_EVENT, { detail: { ...prefs } }));
  return prefs;
}

/** It names no date: the pace is always that of this minute. A tried target takes the place of the network's own. */
export function cashPaceUrl({ mode, period }: CashPacePrefs, triedTarget = 0): string {
  const target = triedTarget > 0 ? `&targetMinor=${triedTarget * 100}` : "";
  return `/api/dashboard/cash-pace?mode=${mode}&period=${period}${target}`;
}
