// Mirrors layout and appearance choices to the account, so that a person finds the same interface on every device.
// Screens just write their local keys; what the keys mean is their business.
import type { Bridge } from "../../contracts/bridge";
import { PREFS_ON_THEIR_WAY_KEY } from "../../lib/net/early-reads";
import { isRecord } from "../../lib/parse";
import { publish, requireBridge } from "../../lib/publish";
import { writeStored } from "../../lib/storage";

type PrefsBridge = Bridge<"fetchWithTimeout" | "readJsonSafe">;

const PREFS_RE = /^(tq:|tk:blocks:|tk:prefs$)/;
const QUIET_MS = 800;

let bridge: PrefsBridge | undefined;
/** Nothing is sent before the account's copy was asked for, or a fresh device would wipe it. */
let savingEnabled = false;
let saveTimer: ReturnType<typeof setTimeout> | undefined;

function bind(next: PrefsBridge): void {
  if (!bridge) watchStorage();
  bridge = requireBridge("TarkelUserPrefsSync", next);
}

function watchStorage(): void {
  for (const operation of ["setItem", "removeItem"] as const) {
    const original = Storage.prototype[operation];
    Storage.prototype[operation] = function (key: string, ...value: string[]) {
      const changesPrefs = PREFS_RE.test(key) && this === localStorage && this.getItem(key) !== (value[0] ?? null);
      Reflect.apply(original, this, [key, ...value]);
      if (changesPrefs) scheduleUserPrefsSave();
    };
  }
  // The account's copy wins at the next start, so a choice made just before leaving has to go out now.
  addEventListener("pagehide", () => {
    if (!saveTimer) return;
    writeStored(PREFS_ON_THEIR_WAY_KEY, "1");
    void saveUserPrefs({ keepalive: true });
  });
}

function mirroredKeys(): string[] {
  return Object.keys(localStorage).filter((key) => PREFS_RE.test(key));
}

function scheduleUserPrefsSave(): void {
  if (!savingEnabled) return;
  clearTimeout(saveTimer);
  saveTimer = setTimeout(saveUserPrefs, QUIET_MS);
}

async function saveUserPrefs({ keepalive = false } = {}): Promise<void> {
  clearTimeout(saveTimer);
  saveTimer = undefined;
  if (globalThis.TarkelObserverMode?.isReadOnly()) return;
  try {
    const body = JSON.stringify({
      prefs: Object.fromEntries(mirroredKeys().map((key) => [key, localStorage.getItem(key)])),
    });
    const response = await fetch("/api/user-prefs", {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body,
      keepalive,
    });
    // The browser holds a request open until its body has been read.
    await response.text();
  } catch {
    // The next change sends the whole set again.
  }
}

/** The account's copy replaces the device's; only an appearance that the account lacks is kept and sent to it. */
async function loadUserPrefs(): Promise<void> {
  if (!bridge) throw new Error("TarkelUserPrefsSync bridge is not bound");
  let keptAppearance: string | null = null;
  savingEnabled = false;
  try {
    const response = await bridge.fetchWithTimeout("/api/user-prefs", { cache: "no-store" }, 5000);
    const { ok, prefs } = await bridge.readJsonSafe(response);
    if (!response.ok || ok === false || !isRecord(prefs)) return;
    if (!("tk:prefs" in prefs)) keptAppearance = localStorage.getItem("tk:prefs");
    for (const key of mirroredKeys()) localStorage.removeItem(key);
    for (const [key, text] of Object.entries({ "tk:prefs": keptAppearance, ...prefs })) {
      if (PREFS_RE.test(key) && typeof text === "string") localStorage.setItem(key, text);
    }
    dispatchEvent(new Event("tarkel-user-prefs-hydrated"));
  } catch {
    // Without a connection the device's own choices stay.
  } finally {
    savingEnabled = true;
    if (keptAppearance) void saveUserPrefs();
  }
}

export const userPrefsSync = publish("TarkelUserPrefsSync", {
  bind,
  loadUserPrefs,
  saveUserPrefs,
  scheduleUserPrefsSave,
});

declare global {
  var TarkelUserPrefsSync: typeof userPrefsSync | undefined;
}
