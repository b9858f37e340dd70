// The device's copy of a section, and the writes that stand on it.
import type { OfflineIdentity, ScopedConfirmation } from "../../../contracts/outbox";
import type { OwnRows, OwnSection, OwnSnapshot, OwnValues, UsableSnapshot } from "../../../contracts/own-offline";
import { asRecord, asText } from "../../../lib/parse";
import { type Acting, acting, outbox, sectionOf } from "./acting";
import { ownValue } from "./values";

const rowId = ({ personalScope }: Acting, section: OwnSection) => `own|${personalScope}|${section}`;

export const keyOf = ({ body }: { body: Record<string, unknown> }) => asText(body.clientKey);
export const createdId = ({ receipt }: ScopedConfirmation) => asText(asRecord(receipt.offlineReceipt).galleryId);

export async function rows(): Promise<OwnRows> {
  const { actionsSnapshot, isOwnWrite } = outbox();
  const { pending, confirmed } = await actionsSnapshot();
  return { pending: pending.filter(isOwnWrite), confirmed: confirmed.filter(isOwnWrite) };
}

/** The copies that are older than what the server has said since: a full phone had no room for it. */
const outdated = new Set<string>();

export function noteStored(who: Acting, section: OwnSection, isStored: boolean): void {
  if (isStored) outdated.delete(rowId(who, section));
  else outdated.add(rowId(who, section));
}

export async function saved<Section extends OwnSection>(section: Section): Promise<UsableSnapshot<Section> | null> {
  const { transactOutbox, ownScope, isWithinLease, OFFLINE } = outbox();
  const who = acting();
  if (!who.holds()) return null;
  const [row, identity] = await transactOutbox(OFFLINE.SNAPSHOTS, "readonly", ({ store, read }) => {
    const snapshots = store(OFFLINE.SNAPSHOTS);
    return Promise.all([
      read<OwnSnapshot | undefined>(snapshots.get(rowId(who, section))),
      read<OfflineIdentity | undefined>(snapshots.get("identity")),
    ]);
  });
  if (row?.schema !== 1 || identity?.schema !== 1) return null;
  const valid = () => who.holds() && isWithinLease(row.savedAt) && isWithinLease(identity.savedAt);
  const isOwn =
    [row.actorRef, identity.actorRef].every((actor) => actor === who.actorRef) &&
    [row.personalScope, ownScope(identity.profile)].every((scope) => scope === who.personalScope);
  const value = valid() && isOwn && ownValue(section, row.value);
  return value ? { ...row, value, valid } : null;
}

/** For a screen. With a network, an outdated copy would hide the reply, and take writes that there is no room for. */
export async function savedForScreen<Section extends OwnSection>(
  section: Section,
): Promise<UsableSnapshot<Section> | null> {
  return navigator.onLine && outdated.has(rowId(acting(), section)) ? null : saved(section);
}

export interface ReadTurn {
  who: Acting;
  section: OwnSection;
  version: number;
  /** From before the request left: a later one may be newer than its reply. */
  confirmed: ScopedConfirmation[];
}

export async function startRead(who: Acting, section: OwnSection): Promise<ReadTurn> {
  const { transactOutbox, OFFLINE } = outbox();
  const id = rowId(who, section);
  const confirmed = (await rows()).confirmed.filter(({ kind }) => sectionOf(kind) === section);
  const version = await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", async ({ store, read }) => {
    const row = await read<Partial<OwnSnapshot> | undefined>(store(OFFLINE.SNAPSHOTS).get(id));
    const requestVersion = (row?.requestVersion ?? 0) + 1;
    store(OFFLINE.SNAPSHOTS).put({ ...row, id, requestVersion });
    return requestVersion;
  });
  return { who, section, version, confirmed };
}

/**
 * Stores the value, or drops the copy for want of one. The confirmations that it shows go, so that a deleted gallery
 * stays away; a listed one carries its creation's key itself. False when a newer read has started.
 */
export function finishRead(turn: ReadTurn, value: OwnValues[OwnSection] | null): Promise<boolean> {
  const { transactOutbox, OFFLINE } = outbox();
  const { who, section, version: requestVersion, confirmed } = turn;
  const id = rowId(who, section);
  return transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", async ({ store, read }) => {
    const snapshots = store(OFFLINE.SNAPSHOTS);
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
