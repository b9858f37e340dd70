// Preferences and notes that have not reached the account yet. Anna writes a note without a network and closes the page. The next
// start takes the account's copy, which lacks the note: so it is remembered here, and put over that copy.
import { asRecord, asText } from "../../lib/parse";
import { UNSENT_PREFS } from "../../lib/prefs";
import { readStored, readStoredJson, writeStored, writeStoredJson } from "../../lib/storage";
import { isJoinable, joinPref } from "./joined-pref";

/** The texts of mirrored keys; null for a key that is not there. */
export type Prefs = Readonly<Record<string, string | null>>;
/** By key, the values from this device that the account may hold. If it holds another one, that was chosen on another device. */
type Unsent = Record<string, (string | null)[]>;

const LEFT_PREFIX = "tarkel:prefs-left:";
/** A day without a network must not fill the device with everything that was tried. */
const MOST_SENT = 5;

const readUnsent = () => asRecord(readStoredJson(UNSENT_PREFS)) as Unsent;

function keep(entries: [string, (string | null)[]][]): void {
  writeStored(UNSENT_PREFS, entries.length ? JSON.stringify(Object.fromEntries(entries)) : null);
}

export function hasUnsent(): boolean {
  return Object.keys(readUnsent()).length > 0;
}

export function noteChange(key: string, before: string | null): void {
  const unsent = readUnsent();
  if (!Object.hasOwn(unsent, key)) keep([...Object.entries(unsent), [key, [before]]]);
}

/** Before a save: it may arrive even if its answer does not. */
export function noteSending(prefs: Prefs): void {
  const sent = ([first = null, ...others]: (string | null)[], now = null as string | null) => [
    ...new Set([first, ...others.slice(-MOST_SENT), now]),
  ];
  keep(Object.entries(readUnsent()).map(([key, values]) => [key, sent(values, prefs[key])]));
}

/**
 * The keys that the account is to change; another device may have newer values for the others. For notes, also the texts that may
 * be replaced: if the account holds another one, a second device has written it, and it must stay.
 */
export function unsentChanges(): Record<string, (string | null)[]> {
  const knownOf = (key: string, values: (string | null)[]) => {
    const own = readStored(key);
    const others = values.filter((value) => value !== own);
    return isJoinable(key, own) ? (others.length ? others : values) : [];
  };
  return Object.fromEntries(Object.entries(readUnsent()).map(([key, values]) => [key, knownOf(key, values)]));
}

/** After a save. `newer` are texts from another device, which the account has kept. Answers both devices' texts joined. */
export function noteArrived(prefs: Prefs, newer: Prefs): Prefs {
  const unsent = readUnsent();
  const joined = Object.entries(newer).map(([key, theirs]) => {
    return [key, joinPref(key, unsent[key]?.[0] ?? null, readStored(key), theirs)] as const;
  });
  const account: Prefs = { ...prefs, ...newer };
  const present: Prefs = Object.fromEntries(joined);
  const isOpen = (key: string) => (key in present ? present[key] : readStored(key)) !== (account[key] ?? null);
  keep(
    Object.keys(unsent)
      .filter(isOpen)
      .map((key) => [key, [account[key] ?? null]]),
  );
  return present;
}

/** At a start: the values that this device puts over the account's `copy`. The caller notes them as unsent again. */
export function takeUnsentOver(copy: Readonly<Record<string, unknown>>): Prefs {
  const ours = Object.entries(readUnsent()).flatMap(([key, values]) => {
    const theirs = typeof copy[key] === "string" ? copy[key] : null;
    const [before = null] = values;
    const own = readStored(key);
    const text = own === theirs || values.includes(theirs) ? own : joinPref(key, before, own, theirs);
    return text === theirs ? [] : [[key, text] as const];
  });
  forgetUnsent();
  return Object.fromEntries(ours);
}

function forgetUnsent(): void {
  keep([]);
}

/** First step when another person signs in: takes the unsent values out of the storage, which may have no room for two copies. */
export function takeUnsent() {
  const unsent = readUnsent();
  const texts = Object.fromEntries(Object.keys(unsent).map((key) => [key, readStored(key)]));
  forgetUnsent();
  return { unsent, texts };
}

/** Second step, once the old keys are deleted: keeps the values until their owner signs in here again. */
export function setUnsentAside(owner: string, left: ReturnType<typeof takeUnsent>): void {
  if (Object.keys(left.unsent).length) writeStoredJson(LEFT_PREFIX + owner, left);
}

export function bringUnsentBack(owner: string): void {
  const { unsent, texts } = asRecord(readStoredJson(LEFT_PREFIX + owner));
  if (!unsent) return;
  // Deleted first: there may be no room for two copies.
  writeStored(LEFT_PREFIX + owner, null);
  for (const [key, text] of Object.entries(asRecord(texts))) writeStored(key, text === null ? null : asText(text));
  writeStoredJson(UNSENT_PREFS, unsent);
}
