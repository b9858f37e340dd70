import { hearServerClock } from "../../lib/net/server-clock";
import type { InProcessServer } from "../../server/in-process";

/** From now on the device's clock is so many hours ahead of the server's, as its first read has told it. */
export function setHoursAhead({ switches }: Pick<InProcessServer, "switches">, hours: number): void {
  const serverTime = Date.now() - hours * 3_600_000;
  switches.setClock(serverTime);
  hearServerClock(new Response(null, { headers: { Date: new Date(serverTime).toUTCString() } }));
}
