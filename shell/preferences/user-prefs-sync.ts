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
/** The last open tab or room. It changes all the time, so it is sent only when the person leaves the page. */
const PLACE_RE = /^tq:(portal:last-tab|chat:last-room):/;

/** False until the device holds the account's whole copy: what is sent replaces that copy. */
let savingEnabled = false;
/** True once the page has tried to load the account's copy. From then on each change is noted as unsent. */
let notingEnabled = false;
let saveTimer: ReturnType<typeof setTimeout> | undefined;
let savesUnderWay = 0;

const watchStorage = once(() => {
  for (const operation of ["setItem", "removeItem"] as const) {
    const original = Storage.prototype[operation];
    Storage.prototype[operation] = function (key: string, ...value: string[]) {
      const isOurs = isMirrored(key) && this === localStorage;
      // Somebody else is signing in. Their page would take whatever is written here for their own.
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

/** One save at a time: of two, the older one could arrive last. */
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

/** Another device has changed the same note. `joined` has both texts. It is shown here, and sent back. */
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

/** Another person has signed in: the last one's notes go, the appearance stays. */
function changeHands(last: string, owner: string): void {
  const left = takeUnsent();
  // Before the keys are deleted: if that is interrupted, the rest must not pass for the last person's whole copy.
  writeStored(PREFS_OWNER, null);
  for (const key of mirroredKeys()) if (key !== PREFS_KEY) localStorage.removeItem(key);
  writeStored(PREFS_OWNER, owner + HALF_COPY);
  setUnsentAside(last, left);
  bringUnsentBack(owner);
  announceHydrated();
}

/** For a start without the server: the device's preferences are used, and changes are sent after the next load. */
export function keepUserPrefs(): void {
  watchStorage();
  notingEnabled = lastOwner() === presentOwner();
}

/** Takes the account's copy. Changes that it lacks are kept and sent, as is the appearance if it has none. */
export async function loadUserPrefs(): Promise<void> {
  watchStorage();
  const [owner, last] = [presentOwner(), lastOwner()];
  let kept: Prefs = {};
  savingEnabled = notingEnabled = false;
  let holdsOwnCopy = readStored(PREFS_OWNER) === owner;
  try {
    // Somebody else is signing in, and their own page loads their copy.
    if (isAccountChanging()) return;
    if (last === undefined) writeStored(PREFS_OWNER, owner + HALF_COPY);
    else if (last !== owner) changeHands(last, owner);
    const response = await fetchWithTimeout("/api/user-prefs", { cache: "no-store" }, 5000);
    const { ok, prefs } = await readJsonSafe(response);
    if (!response.ok || ok === false || !isRecord(prefs) || isAccountChanging()) return;
    const appearance = localStorage.getItem(PREFS_KEY);
    kept = { ...(!(PREFS_KEY in prefs) && appearance && { [PREFS_KEY]: appearance }), ...takeUnsentOver(prefs) };
    for (const key of Object.keys(kept)) noteChange(key, typeof prefs[key] === "string" ? prefs[key] : null);
    // The device's storage may be full: then the copy stays marked as incomplete, and is never sent. What the account lacks is
    // written first.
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
