/*
 * Holds the one record through which the live modules share edits, pauses and the running tick,
 * also reachable as a global.
 */
import type { LiveRefresh } from "../../contracts/live";
import { isPauseOver } from "../../lib/async";
import { expose } from "../../lib/globals";

export const liveRefresh: LiveRefresh = {
  isQuiet: false,
  restsUntil: 0,
  editedAt: 0,
  edits: 0,
  hiddenAt: 0,
  awaitsAccess: false,
  controller: null,
  // Does nothing until a created refresh puts its own tick here.
  tick: async () => {},
};

/** Whether for so long nobody has entered anything. */
export function handsRestFor(ms: number): boolean {
  return isPauseOver(liveRefresh.editedAt + ms, ms);
}

expose({ liveRefresh });
