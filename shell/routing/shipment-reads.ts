import type { StillCurrent } from "../../contracts/globals/shell";
import { expose, globals } from "../../lib/globals";
import { state } from "../state";

const newestReads = new Map<string, object>();

function beginShipmentRead(city: string): StillCurrent {
  const [isSameStay, shown] = [globals.captureShipmentContext(), globals.liveRouteScopeKey()];
  const read = {};
  newestReads.set(city, read);
  return () => isSameStay() && globals.liveRouteScopeKey() === shown && newestReads.get(city) === read;
}

/** Called before a mark is written and again once it is confirmed, so that no read from between undoes it. */
function invalidateShipmentReads(city: string): void {
  newestReads.delete(city);
  delete state._dirReceiptsMonth?.[city];
}

expose({
  beginShipmentRead,
  invalidateShipmentReads,
});
