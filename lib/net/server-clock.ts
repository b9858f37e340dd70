// A phone's clock may be wrong by days, and the moment of a sale decides on which day its money is counted.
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

export function serverNow(): number {
  return Date.now() + serverAhead();
}
