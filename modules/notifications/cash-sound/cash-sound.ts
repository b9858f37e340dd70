// Rings the till at the turn of the hour for what the whole network has taken. Off until somebody switches it on, and
// whatever fails here is silent: the bell itself never notices.

import type { Host } from "../../../contracts/host";
import type { NotificationItem } from "../../../contracts/notifications";
import type { SignedInProfile } from "../../../contracts/profile";
import { paintAttribute } from "../../../lib/dom/paint";
import { profileKey } from "../../../lib/domain/profile-key";
import { globals } from "../../../lib/globals";
import { createTill } from "../../../lib/screen/game/till";
import { readStored, writeStored } from "../../../lib/storage";
import { FRESH_MS, soundOf } from "./cue";

const SWITCH_KEY = "tkc_hourly_cash_sound:";
const MOST_SEEN = 4096;
/** A sample that took longer to come would ring out of the blue. */
const LATEST_START_MS = 4000;

interface Listener {
  key: string;
  profile: SignedInProfile;
  uid: number;
  seen: Set<string>;
  previousPoll: number;
}

export type CashSound = ReturnType<typeof createCashSound>;

export function createCashSound({ state, signal }: Host, button: HTMLButtonElement) {
  let listener: Listener | undefined;
  let output: AudioContext | undefined;
  let newestCue = 0;
  let till = createTill(audibleOutput);

  /** Who may hear it now: nobody in a hidden page, without a network or in the photographer's cabinet. */
  function currentListener(): Listener | undefined {
    const { profile, portalMode, portalAs, bootHalted } = state;
    const uid = Number(profile?.uid ?? profile?.id);
    const isManager = profile?.role && profile.role !== "employee" && !portalMode && !portalAs;
    const key = profileKey(profile);
    if (!profile || !isManager || !key || !Number.isSafeInteger(uid) || uid <= 0) return undefined;
    if (bootHalted || globals.liveRefresh.awaitsAccess || document.hidden || !navigator.onLine) return undefined;
    if (listener?.key !== key || listener.profile !== profile) {
      reset();
      listener = { key, profile, uid, seen: new Set(), previousPoll: 0 };
    }
    return listener;
  }

  function isOn(): boolean {
    const current = currentListener();
    return current !== undefined && readStored(SWITCH_KEY + current.uid) === "1";
  }

  function audibleOutput(): AudioContext | undefined {
    return output?.state === "running" && isOn() ? output : undefined;
  }

  /** The next poll only takes note of what is there. */
  function reset(): void {
    newestCue++;
    if (listener) listener.previousPoll = 0;
    till.stop();
  }

  /** A browser lets a page make sound only from within a person's own gesture. */
  function unlock(event: Event): void {
    if (!event.isTrusted || navigator.userActivation?.isActive === false || !isOn()) return;
    try {
      output ??= new AudioContext();
      if (output.state === "suspended") output.resume().catch(() => undefined);
    } catch {
      // A browser without audio stays silent.
    }
  }

  async function ring(sound: NonNullable<ReturnType<typeof soundOf>>): Promise<void> {
    if (!audibleOutput()) return;
    const cue = ++newestCue;
    const askedAt = Date.now();
    const start = await till.prepare(sound);
    // What could not be had this hour may come the next.
    if (!start) till = createTill(audibleOutput);
    else if (cue === newestCue && Date.now() - askedAt <= LATEST_START_MS && audibleOutput()) start();
  }

  function hear(hearer: Listener, items: readonly NotificationItem[], sentAt: number): void {
    const now = Date.now();
    const { uid, seen, previousPoll } = hearer;
    hearer.previousPoll = sentAt;
    let sound: ReturnType<typeof soundOf>;
    for (const item of items) {
      const isHourly = item.kind === "digest" && item.entityId?.startsWith(`digest:hourly:all:${uid}:`);
      const id = String(item.id ?? "");
      if (!isHourly || !id || seen.has(id) || seen.size >= MOST_SEEN) continue;
      seen.add(id);
      if (previousPoll && now - previousPoll <= FRESH_MS) sound ??= soundOf(item, uid, { previousPoll, now });
    }
    if (sound) void ring(sound);
  }

  function syncButton(): void {
    const on = isOn();
    button.toggleAttribute("disabled", !currentListener());
    paintAttribute(button, "aria-pressed", String(on));
    paintAttribute(button, "aria-label", `Звук часовой кассы: ${on ? "включён" : "выключен"}`);
  }

  function onStorage({ key }: StorageEvent): void {
    if (!key?.startsWith(SWITCH_KEY)) return;
    reset();
    syncButton();
  }

  addEventListener("pointerdown", unlock, { passive: true, signal });
  addEventListener("keydown", unlock, { signal });
  for (const end of ["offline", "pagehide"]) addEventListener(end, reset, { signal });
  document.addEventListener("visibilitychange", () => document.hidden && reset(), { signal });
  addEventListener("storage", onStorage, { signal });

  return {
    syncButton,
    toggle(event: Event): void {
      const current = event.isTrusted ? currentListener() : undefined;
      if (!current || !writeStored(SWITCH_KEY + current.uid, isOn() ? "0" : "1")) return;
      reset();
      syncButton();
      unlock(event);
    },
    /** Before a poll leaves; the answer hears its raw items, or nothing when it gave none. */
    polling(): (items: readonly NotificationItem[] | undefined) => void {
      const hearer = currentListener();
      const sentAt = Date.now();
      return (items) => {
        if (items && hearer && hearer === currentListener()) hear(hearer, items, sentAt);
        else reset();
        syncButton();
      };
    },
  };
}
