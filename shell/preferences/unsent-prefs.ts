// Choices that the account's copy may not hold yet. They outlive the start that would replace them with that copy: what was
// noted down without a network must not vanish.
import { asRecord, asText } from "../../lib/parse";
import { UNSENT_PREFS } from "../../lib/prefs";
import { readStored, readStoredJson, writeStored, writeStoredJson } from "../../lib/storage";
import { isJoinable, joinPref } from "./joined-pref";

/** The texts of mirrored keys; null for a key that is not there. */
export type Prefs = Readonly<Record<string, string | null>>;
/** By key, whatever of this device's own the account may hold of it by now. Any other value is a newer choice made elsewhere. */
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

/** They may arrive though no answer does. */
export function noteSending(prefs: Prefs): void {
  const sent = ([first = null, ...others]: (string | null)[], now = null as string | null) => [
    ...new Set([first, ...others.slice(-MOST_SENT), now]),
  ];
  keep(Object.entries(readUnsent()).map(([key, values]) => [key, sent(values, prefs[key])]));
}

/**
 * What the account is to change: the rest of the set may be older than another device's. Where a text is named it must
 * still stand there, or what that device has written would go.
 */
export function unsentChanges(): Record<string, (string | null)[]> {
  const knownOf = (key: string, values: (string | null)[]) => {
    const own = readStored(key);
    const others = values.filter((value) => value !== own);
    return isJoinable(key, own) ? (others.length ? others : values) : [];
  };
  return Object.fromEntries(Object.entries(readUnsent()).map(([key, values]) => [key, knownOf(key, values)]));
}

/** `newer` is what the account has kept in place of this device's. Answers what both come to. */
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

/** What of this device's stands over the account's copy, or beside it. Nothing counts as unsent until it is noted anew. */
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

/** What the account lacks, to be set aside once its keys are gone: a full device has no room for both. */
export function takeUnsent() {
  const unsent = readUnsent();
  const texts = Object.fromEntries(Object.keys(unsent).map((key) => [key, readStored(key)]));
  forgetUnsent();
  return { unsent, texts };
}

/** Somebody else is at the device now. It waits until its person is back. */
export function setUnsentAside(owner: string, left: ReturnType<typeof takeUnsent>): void {
  if (Object.keys(left.unsent).length) writeStoredJson(LEFT_PREFIX + owner, left);
}

export function bringUnsentBack(owner: string): void {
  const { unsent, texts } = asRecord(readStoredJson(LEFT_PREFIX + owner));
  if (!unsent) return;
  // First, for the same reason.
  writeStored(LEFT_PREFIX + owner, null);
  for (const [key, text] of Object.entries(asRecord(texts))) writeStored(key, text === null ? null : asText(text));
  writeStoredJson(UNSENT_PREFS, unsent);
}
