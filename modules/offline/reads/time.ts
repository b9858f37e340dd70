import { DAY_MS } from "../../../lib/durations";

export const TTL = DAY_MS;
/** How far the clocks of two tabs may be apart. */
const CLOCK_SLACK_MS = 5000;

let lastReadTime = 0;

export function validTime(time: unknown): boolean {
  const now = Date.now();
  return typeof time === "number" && time > 0 && time <= now && now - time <= TTL;
}

/** Strictly rising, and comparable between tabs. The precise clock stands still while a device sleeps. */
export function readTime(): number {
  lastReadTime = Math.max(performance.timeOrigin + performance.now() || 0, Date.now(), lastReadTime + 0.001);
  return lastReadTime;
}

/** A moment in the future comes from before the clock was set back, and must not stop all saving until then. */
export function cameSince(moment: number | undefined, startedAt: number): boolean {
  return moment !== undefined && moment >= startedAt && moment <= readTime() + CLOCK_SLACK_MS;
}
