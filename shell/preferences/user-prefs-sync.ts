// Mirrors layout and appearance choices to the account, so that a person finds the same interface on every device.
// Screens just write their local keys; what the keys mean is their business.
import { principalOf } from "../../lib/domain/identity";
import { expose } from "../../lib/globals";
import { isAccountChanging } from "../../lib/net/account-change";
import { readJsonSafe } from "../../lib/net/api";
import { withinLimit } from "../../lib/net/request";
import { once } from "../../lib/once";
import { asRecord, isRecord, parseJson } from "../../lib/parse";
import { HALF_COPY, isMirrored, PREFS_KEY, PREFS_OWNER } from "../../lib/prefs";
import { readStored, writeStored } from "../../lib/storage";
import { fetchWithTimeout } from "../network/requests";
import { isReadOnly } from "../observer-mode";
import { state } from "../state";
import {
  bringUnsentBack,
  hasUnsent,
  noteArrived,
  noteChange,
  noteSending,
  type Prefs,
  setUnsentAside,
  takeUnsent,
  takeUnsentOver,
  unsentChanges,
} from "./unsent-prefs";

const QUIET_MS = 800;
const SAVE_LIMIT_MS = 20_000;
/** Where somebody stands changes with every step, and another device asks for it only after they have left this one. */
const PLACE_RE = /^tq:(portal:last-tab|chat:last-room):/;

/** Nothing is sent while the device may hold something else than this account's copy: it would replace that. */
let savingEnabled = false;
/** From the first load on, whatever came of it, a change is the present person's own and must outlive the next one. */
let notingEnabled = false;
let saveTimer: ReturnType<typeof setTimeout> | undefined;
let savesUnderWay = 0;

const watchStorage = once(() => {
  for (const operation of ["setItem", "removeItem"] as const) {
    const original = Storage.prototype[operation];
    Storage.prototype[operation] = function (key: string, ...value: string[]) {
      const isOurs = isMirrored(key) && this === localStorage;
      // The keys are the next person's by now, and their page would send whatever lies there as theirs.
      if (isOurs && isAccountChanging()) throw new DOMException("The account is changing", "InvalidStateError");
      const before = isOurs ? this.getItem(key) : null;
      Reflect.apply(original, this, [key, ...value]);
      if (!isOurs || before === (value[0] ?? null) || !notingEnabled || isReadOnly()) return;
      noteChange(key, before);
      if (!PLACE_RE.test(key)) scheduleUserPrefsSave();
    };
  }
  // The account's copy wins at the next start, so a choice made just before leaving has to go out now.
  addEventListener("pagehide", sendWaiting);
});

function sendWaiting(): void {
  if (maySave() && hasUnsent()) void saveUserPrefs({ keepalive: true });
}

function maySave(): boolean {
  return savingEnabled && !isReadOnly();
}

function mirroredKeys(): string[] {
  return Object.keys(localStorage).filter(isMirrored);
}

function scheduleUserPrefsSave(): void {
  if (!maySave()) return;
  clearTimeout(saveTimer);
  saveTimer = setTimeout(saveInTurn, QUIET_MS);
}

/** Of two on their way at once the older could arrive last, and would stand. */
function saveInTurn(): void {
  if (savesUnderWay) scheduleUserPrefsSave();
  else void saveUserPrefs();
}

async function saveUserPrefs({ keepalive = false } = {}): Promise<void> {
  clearTimeout(saveTimer);
  if (isReadOnly()) return;
  savesUnderWay++;
  try {
    const prefs = Object.fromEntries(mirroredKeys().map((key) => [key, localStorage.getItem(key)]));
    noteSending(prefs);
    const reply = await withinLimit(SAVE_LIMIT_MS, undefined, async (signal) => {
      const response = await fetch("/api/user-prefs", {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify({ prefs, changed: unsentChanges() }),
        keepalive,
        signal,
      });
      // The browser holds a request open until its body has been read.
      const text = await response.text();
      return response.ok ? asRecord(parseJson(text)) : undefined;
    });
    if (reply && !isAccountChanging()) takeNewer(noteArrived(prefs, asRecord(reply.newer) as Prefs));
  } catch {
    // The next change, or the next start, sends the whole set again.
  } finally {
    savesUnderWay--;
  }
}

/** Another device has written in the same note, or chosen in the same record. Both are here now, and go back as one. */
function takeNewer(joined: Prefs): void {
  if (!Object.keys(joined).length) return;
  const wasNoting = notingEnabled;
  notingEnabled = false;
  for (const [key, text] of Object.entries(joined)) writeStored(key, text);
  notingEnabled = wasNoting;
  announceHydrated();
  if (hasUnsent()) scheduleUserPrefsSave();
}

function announceHydrated(): void {
  dispatchEvent(new Event("tarkel-user-prefs-hydrated"));
}

const presentOwner = () => principalOf(state.profile ?? {});
const lastOwner = () => readStored(PREFS_OWNER)?.replace(HALF_COPY, "");

/** The last person's notes are not for this one's eyes. Their appearance stays, as on any device that changes hands. */
function changeHands(last: string, owner: string): void {
  const left = takeUnsent();
  // Before their keys are gone: should they be back first, what is left must not pass for their copy.
  writeStored(PREFS_OWNER, null);
  for (const key of mirroredKeys()) if (key !== PREFS_KEY) localStorage.removeItem(key);
  writeStored(PREFS_OWNER, owner + HALF_COPY);
  setUnsentAside(last, left);
  bringUnsentBack(owner);
  announceHydrated();
}

/** For a start from what the device has: its keys stand, and what is changed in them waits for the next load. */
export function keepUserPrefs(): void {
  watchStorage();
  notingEnabled = lastOwner() === presentOwner();
}

/** The account's copy replaces the device's. What it has not heard of yet, and an appearance that it lacks, are kept and sent. */
export async function loadUserPrefs(): Promise<void> {
  watchStorage();
  const [owner, last] = [presentOwner(), lastOwner()];
  let kept: Prefs = {};
  savingEnabled = notingEnabled = false;
  let holdsOwnCopy = readStored(PREFS_OWNER) === owner;
  try {
    // What lies here is the next person's by now, and their own page sees to it.
    if (isAccountChanging()) return;
    if (last === undefined) writeStored(PREFS_OWNER, owner + HALF_COPY);
    else if (last !== owner) changeHands(last, owner);
    const response = await fetchWithTimeout("/api/user-prefs", { cache: "no-store" }, 5000);
    const { ok, prefs } = await readJsonSafe(response);
    if (!response.ok || ok === false || !isRecord(prefs) || isAccountChanging()) return;
    const appearance = localStorage.getItem(PREFS_KEY);
    kept = { ...(!(PREFS_KEY in prefs) && appearance && { [PREFS_KEY]: appearance }), ...takeUnsentOver(prefs) };
    for (const key of Object.keys(kept)) noteChange(key, typeof prefs[key] === "string" ? prefs[key] : null);
    // Half a copy, where the device's storage is full, must not replace the whole one. What only the device has is written first.
    holdsOwnCopy = false;
    for (const key of mirroredKeys()) localStorage.removeItem(key);
    writeStored(PREFS_OWNER, owner + HALF_COPY);
    for (const [key, text] of Object.entries({ ...kept, ...prefs, ...kept })) {
      if (isMirrored(key) && typeof text === "string") localStorage.setItem(key, text);
    }
    holdsOwnCopy = true;
    writeStored(PREFS_OWNER, owner);
    announceHydrated();
  } catch {
    // Without a connection the device's own choices stay.
  } finally {
    savingEnabled = holdsOwnCopy;
    notingEnabled = true;
    if (holdsOwnCopy && Object.keys(kept).some((key) => !PLACE_RE.test(key))) void saveUserPrefs();
  }
}

expose({ sendWaitingPrefs: sendWaiting });
