import type { StillCurrent } from "../../contracts/globals/shell";
import { expose } from "../../lib/globals";
import { captureStay, screenOfRead } from "../on-screen";
import { state } from "../state";

const newestReads = new Map<string, object>();

function beginShipmentRead(city: string): StillCurrent {
  const [isSameStay, shown] = [captureStay(), screenOfRead()];
  const read = {};
  newestReads.set(city, read);
  return () => isSameStay() && screenOfRead() === shown && newestReads.get(city) === read;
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
