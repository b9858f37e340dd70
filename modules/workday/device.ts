// The device on which the engine runs: its clock, its line and its storage. A test gives each person one of their own.
import { isBooting, nextPaint } from "../../lib/dom/first-frame";
import { DRAFTS_PREFIX } from "../../lib/domain/workday-drafts";
import { durableStorage, restoreDurable, wasRestored } from "../../lib/durable-storage";
import { server } from "../../lib/net/direct";
import { isDayOnItsWay } from "../../lib/net/early-reads";
import type { Timer } from "./context";
import { createLiveReplyReader } from "./repeated-replies";

export type Device = ReturnType<typeof thisDevice>;

export function thisDevice() {
  const drafts = durableStorage(DRAFTS_PREFIX);
  let restoring: Promise<unknown> | undefined;
  if (!wasRestored(DRAFTS_PREFIX)) restoring = restoreDurable(DRAFTS_PREFIX).then(() => (restoring = undefined));
  return {
    now: () => Date.now(),
    setTimer: (callback: () => void, ms: number): Timer => setTimeout(callback, ms),
    clearTimer: (timer: Timer | undefined) => clearTimeout(timer),

    server,
    isOnline: () => navigator.onLine,
    /** For what every tick reads: the same text gives the very same record, which nobody may change. */
    readLiveReply: createLiveReplyReader(server.readJsonSafe),

    storage: () => drafts.storage,
    /** Pending while drafts that a killed browser lost are being brought back. */
    draftsRestoring: () => restoring,
    /** Ends when the drafts written so far would survive a killed browser: with true if the last one is on the disk. */
    draftsKept: drafts.whenKept,

    /** The start-up holds the first frame for this day, whose answer is all but here. */
    isDayNear: () => isBooting() && isDayOnItsWay(),
    /** Ends when what has been drawn so far is on screen. */
    nextPaint,
  };
}
