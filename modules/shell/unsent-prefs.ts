// Choices that the account's copy may not hold yet. They outlive the start that would replace them with that copy: what was
// noted down without a network, and the key of an expense whose answer was lost, must not vanish.
import { asRecord, asText } from "../../lib/parse";
import { readStored, readStoredJson, writeStored, writeStoredJson } from "../../lib/storage";

/** The texts of mirrored keys; null for a key that is not there. */
export type Prefs = Readonly<Record<string, string | null>>;
/** By key, whatever of this device's own the account may hold of it by now. Any other value is a newer choice made elsewhere. */
type Unsent = Record<string, (string | null)[]>;

const UNSENT_KEY = "tarkel:prefs-unsent";
const LEFT_PREFIX = "tarkel:prefs-left:";
/** A day without a network must not fill the device with everything that was tried. */
const MOST_SENT = 5;

const readUnsent = () => asRecord(readStoredJson(UNSENT_KEY)) as Unsent;

function keep(entries: [string, (string | null)[]][]): void {
  writeStored(UNSENT_KEY, entries.length ? JSON.stringify(Object.fromEntries(entries)) : null);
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

export function noteArrived(prefs: Prefs): void {
  const changedSince = Object.keys(readUnsent()).filter((key) => readStored(key) !== (prefs[key] ?? null));
  keep(changedSince.map((key) => [key, [prefs[key] ?? null]]));
}

/** What of this device's stands over the account's copy. Nothing counts as unsent until it is noted anew. */
export function takeUnsentOver(copy: Readonly<Record<string, unknown>>): Prefs {
  const ours = Object.entries(readUnsent()).filter(([key, values]) => {
    const theirs = copy[key] ?? null;
    return theirs !== readStored(key) && values.some((value) => value === theirs);
  });
  const prefs = Object.fromEntries(ours.map(([key]) => [key, readStored(key)]));
  forgetUnsent();
  return prefs;
}

export function forgetUnsent(): void {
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
  writeStoredJson(UNSENT_KEY, unsent);
}
