// A phone's clock may be wrong by days, and the moment of a sale decides on which day its money is counted.
import { DAY_MS } from "../durations";
import { readStored, writeStored } from "../storage";

const SERVER_AHEAD = "tarkel:server-ahead";
/** Less may be the line's delay. */
const NOTICEABLE_MS = 60_000;

const serverAhead = () => Number(readStored(SERVER_AHEAD));

/** Only for an answer that has come from the server just now. What it tells holds without a network, too. */
export function hearServerClock({ headers }: Response): void {
  const ahead = Date.parse(headers.get("Date") ?? "") - Date.now();
  if (!(Math.abs(ahead - serverAhead()) > NOTICEABLE_MS)) return;
  writeStored(SERVER_AHEAD, Math.abs(ahead) > NOTICEABLE_MS ? String(ahead) : null);
}

/** A moment of this device's clock, as the server's shows it. */
export function onServerClock(ownMoment: number): number {
  return ownMoment + serverAhead();
}

export function serverNow(): number {
  return onServerClock(Date.now());
}

/** A moment that the server has named, as this device's clock will show it. */
export function onThisClock(serverMoment: number): number {
  return serverMoment - serverAhead();
}

/**
 * Whether a permission to work offline still runs, and for no more than a day. By the server's clock: a computer that
 * shows the right hour in a wrong time zone is hours off, and nothing could be saved on it.
 */
export function isLeaseEnd(moment: unknown): moment is number {
  const left = typeof moment === "number" ? moment - serverNow() : 0;
  return left > 0 && left <= DAY_MS + NOTICEABLE_MS;
}
