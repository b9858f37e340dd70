// When this page last changed something on the server. What it had read before may lack that.

import { forgetEarlyReads } from "./early-reads";

/** No figure rests on them, and most go out by themselves. */
const WITHOUT_FIGURES = /^\/api\/(presence|user-prefs|team-chat|chat|notifications|push|work-day\/arena-events)(\/|$)/;

let lastAt = 0;

/** Called when the write has ended, however: a read that left before that may lack it, too. */
export function noteWrite(path: string): void {
  if (WITHOUT_FIGURES.test(path)) return;
  lastAt = Date.now();
  forgetEarlyReads();
}

export function lastWriteAt(): number {
  return lastAt;
}
