import type { OutboxEntry } from "../../../contracts/outbox";
import { isPress } from "../../../lib/domain/offline-catalogue";
import { discardRejected } from "./sending";

/**
 * Of the entries that stand in a new write's way, a refused press leaves the outbox: whoever does something else with its record
 * has decided anew. What somebody typed stays. Answers whether any has left.
 */
export async function makeWay(inTheWay: readonly OutboxEntry[]): Promise<boolean> {
  let hasLeft = false;
  for (const entry of inTheWay) {
    const { status, body, meta } = entry;
    if (status === "failed" && isPress(body.offlineOperation ?? meta.kind, body))
      hasLeft = (await discardRejected(entry)) || hasLeft;
  }
  return hasLeft;
}
