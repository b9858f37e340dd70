// The device's copy of a section, and the writes that stand on it.
import type { OfflineIdentity, ScopedConfirmation } from "../../../contracts/outbox";
import type { OwnRows, OwnSection, OwnSnapshot, OwnValues, UsableSnapshot } from "../../../contracts/own-offline";
import { asRecord, asText } from "../../../lib/parse";
import { type Acting, acting, outbox, sectionOf } from "./acting";
import { pwaOwnValue } from "./values";

const rowId = ({ personalScope }: Acting, section: OwnSection) => `own|${personalScope}|${section}`;

export const keyOf = ({ body }: { body: Record<string, unknown> }) => asText(body.clientKey);
export const createdId = ({ receipt }: ScopedConfirmation) => asText(asRecord(receipt.offlineReceipt).galleryId);

export async function rows(): Promise<OwnRows> {
  const { pwaActionsSnapshot, pwaOwnWrite } = outbox();
  const { pending, confirmed } = await pwaActionsSnapshot();
  return { pending: pending.filter(pwaOwnWrite), confirmed: confirmed.filter(pwaOwnWrite) };
}

export async function saved<Section extends OwnSection>(section: Section): Promise<UsableSnapshot<Section> | null> {
  const { pwaTransact, pwaOwnScope, isWithinLease, PWA } = outbox();
  const who = acting();
  if (!who.holds()) return null;
  const [row, identity] = await pwaTransact(PWA.SNAPSHOTS, "readonly", ({ store, read }) => {
    const snapshots = store(PWA.SNAPSHOTS);
    return Promise.all([
      read<OwnSnapshot | undefined>(snapshots.get(rowId(who, section))),
      read<OfflineIdentity | undefined>(snapshots.get("identity")),
    ]);
  });
  if (row?.schema !== 1 || identity?.schema !== 1) return null;
  const valid = () => who.holds() && isWithinLease(row.savedAt) && isWithinLease(identity.savedAt);
  const isOwn =
    [row.actorRef, identity.actorRef].every((actor) => actor === who.actorRef) &&
    [row.personalScope, pwaOwnScope(identity.profile)].every((scope) => scope === who.personalScope);
  const value = valid() && isOwn && pwaOwnValue(section, row.value);
  return value ? { ...row, value, valid } : null;
}

export interface ReadTurn {
  who: Acting;
  section: OwnSection;
  version: number;
  /** From before the request left: a later one may be newer than its reply. */
  confirmed: ScopedConfirmation[];
}

export async function startRead(who: Acting, section: OwnSection): Promise<ReadTurn> {
  const { pwaTransact, PWA } = outbox();
  const id = rowId(who, section);
  const confirmed = (await rows()).confirmed.filter(({ kind }) => sectionOf(kind) === section);
  const version = await pwaTransact(PWA.SNAPSHOTS, "readwrite", async ({ store, read }) => {
    const row = await read<Partial<OwnSnapshot> | undefined>(store(PWA.SNAPSHOTS).get(id));
    const requestVersion = (row?.requestVersion ?? 0) + 1;
    store(PWA.SNAPSHOTS).put({ ...row, id, requestVersion });
    return requestVersion;
  });
  return { who, section, version, confirmed };
}

/**
 * Stores the value, or drops the copy for want of one. The confirmations that it shows go, so that a deleted gallery
 * stays away; a listed one carries its creation's key itself. False when a newer read has started.
 */
export function finishRead(turn: ReadTurn, value: OwnValues[OwnSection] | null): Promise<boolean> {
  const { pwaTransact, PWA } = outbox();
  const { who, section, version: requestVersion, confirmed } = turn;
  const id = rowId(who, section);
  return pwaTransact(PWA.SNAPSHOTS, "readwrite", async ({ store, read }) => {
    const snapshots = store(PWA.SNAPSHOTS);
    const row = await read<Partial<OwnSnapshot> | undefined>(snapshots.get(id));
    if (!who.holds()) throw new Error("Аккаунт изменился");
    if (row?.requestVersion !== requestVersion) return false;
    if (!value) {
      snapshots.put({ id, requestVersion });
      return true;
    }
    for (const spent of confirmed) snapshots.delete(spent.id);
    const { actorRef, personalScope } = who;
    snapshots.put({
      id,
      schema: 1,
      actorRef,
      personalScope,
      value,
      savedAt: Date.now(),
      requestVersion,
    } satisfies OwnSnapshot);
    return true;
  });
}
