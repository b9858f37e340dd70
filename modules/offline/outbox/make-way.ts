import type { OutboxEntry } from "../../../contracts/outbox";
import { isPress } from "../../../lib/domain/offline-catalogue";
import { chainedTo } from "./bodies";
import { queuedEntries } from "./queue";
import { discardWithFollowers } from "./sending";

const isOne = ({ body, meta }: OutboxEntry) => isPress(body.offlineOperation ?? meta.kind, body);

/**
 * Of the entries that stand in a new write's way, a refused press leaves the outbox: whoever does something else with its record
 * has decided anew. What somebody typed stays, and with it the press that it follows. Answers whether any has left.
 */
export async function makeWay(inTheWay: readonly OutboxEntry[]): Promise<boolean> {
  const refused = inTheWay.filter((entry) => entry.status === "failed" && isOne(entry));
  const rows = refused.length ? await queuedEntries() : [];
  let hasLeft = false;
  for (const entry of refused)
    if (chainedTo(entry, rows).every(isOne)) hasLeft = (await discardWithFollowers(entry)) || hasLeft;
  return hasLeft;
}
