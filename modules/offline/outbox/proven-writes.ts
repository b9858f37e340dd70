// A device's copy of a photographer's list may be older than the last receipts. A check or a sale that is neither in it nor
// waiting would look lost, and be entered again.
import type { OutboxEntry, ProvenWrite } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { intentKey } from "./bodies";
import { actionsSnapshot } from "./confirmations";
import { idsStartingWith, transactOutbox } from "./database";
import { actingRef } from "./fence";
import { deleteQueued } from "./queue";
import { OFFLINE } from "./state";

const idPrefix = (actor: string) => `${actor}|receipt|`;

/** Takes the write's entry out in the same transaction: whenever the page ends, the device knows of the write. */
export async function keepProvenWrite(
  { id = "", actorRef, path, body }: Pick<OutboxEntry, "actorRef" | "path" | "body"> & { id?: string },
  receipt: Reply,
): Promise<void> {
  if (globalThis.TarkelOfflineAccess?.isEnabled() === false) return deleteQueued(id);
  const row = { id: idPrefix(actorRef) + intentKey(body), path, body, receipt, savedAt: Date.now() };
  await transactOutbox([OFFLINE.STORE, OFFLINE.SNAPSHOTS], "readwrite", ({ store }) => {
    store(OFFLINE.STORE).delete(id);
    store(OFFLINE.SNAPSHOTS).put(row);
    // A full device has no room for the receipt, and must not send the write for ever.
  }).catch(() => deleteQueued(id));
}

/** What the server has taken at the addresses that begin so, oldest first. Corrections have left a confirmation. */
export async function provenWrites(path: string): Promise<ProvenWrite[]> {
  const ids = idsStartingWith(idPrefix(actingRef()));
  const [kept, { confirmed }] = await Promise.all([
    transactOutbox(OFFLINE.SNAPSHOTS, "readonly", ({ store, read }) =>
      read<ProvenWrite[]>(store(OFFLINE.SNAPSHOTS).getAll(ids)),
    ),
    actionsSnapshot(),
  ]);
  return [...kept, ...confirmed]
    .filter((write) => write.path.startsWith(path))
    .sort((one, other) => one.savedAt - other.savedAt);
}
