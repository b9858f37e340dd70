// The device's copy of the list, and the confirmations that a newer list has made superfluous.
import type { RemindersReply } from "../../../contracts/reminders";
import { reminderActionsSnapshot } from "../outbox/confirmations";
import { transactOutbox } from "../outbox/database";
import { notifyQueueChanged } from "../outbox/events";
import { isWithinLease, reminderLease, snapshotRow } from "../outbox/identity-record";
import { OFFLINE } from "../outbox/state";
import { ACCOUNT_CHANGED, type Acting } from "./acting";
import { isRemindersReply } from "./list";

interface ReminderSnapshot {
  id: string;
  schema: 1;
  actorRef: string;
  personalScope: string;
  payload: RemindersReply;
  savedAt: number;
  /** In the database, so that of two tabs' reads too only the later one is kept. */
  requestVersion: number;
}

const rowId = ({ actorRef, personalScope }: Acting) =>
  `${actorRef}|personal-reminders|${encodeURIComponent(personalScope)}`;

interface ReadTurn {
  who: Acting;
  version: number;
  /** From before the request left: a later one may be newer than its reply. */
  confirmedIds: string[];
}

export async function startRead(who: Acting): Promise<ReadTurn> {
  const id = rowId(who);
  const { confirmed } = await reminderActionsSnapshot();
  const version = await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", async ({ store, read }) => {
    const row = await read<Partial<ReminderSnapshot> | undefined>(store(OFFLINE.SNAPSHOTS).get(id));
    const requestVersion = (row?.requestVersion ?? 0) + 1;
    store(OFFLINE.SNAPSHOTS).put({ ...row, id, requestVersion });
    return requestVersion;
  });
  return { who, version, confirmedIds: confirmed.map((row) => row.id) };
}

/** False when a newer read has started: its reply will show more than this one. */
export async function finishRead({ who, version, confirmedIds }: ReadTurn, payload: RemindersReply): Promise<boolean> {
  const id = rowId(who);
  const isKept = await transactOutbox(
    OFFLINE.SNAPSHOTS,
    "readwrite",
    async ({ store, read }) => {
      const snapshots = store(OFFLINE.SNAPSHOTS);
      const row = await read<Partial<ReminderSnapshot> | undefined>(snapshots.get(id));
      if (!who.holds()) throw new Error(ACCOUNT_CHANGED);
      if (row?.requestVersion !== version) return false;
      const { actorRef, personalScope } = who;
      const snapshot: ReminderSnapshot = {
        id,
        schema: 1,
        actorRef,
        personalScope,
        payload,
        savedAt: Date.now(),
        requestVersion: version,
      };
      snapshots.put(snapshot);
      for (const spent of confirmedIds) snapshots.delete(spent);
      return true;
    },
    "Список требует сверки",
  );
  // Another tab may still list them beside the reminders that they have become.
  if (isKept && confirmedIds.length) notifyQueueChanged({ kind: "reminder-create" });
  return isKept;
}

/** Throws where the person has no lease for reminders; answers nothing where no usable copy is left. */
export async function savedList(who: Acting): Promise<Response | undefined> {
  const { personalActorRef } = await reminderLease(who.personalScope);
  const row = await snapshotRow<Partial<ReminderSnapshot>>(rowId(who));
  const isOwn = row?.schema === 1 && row.actorRef === who.actorRef && row.personalScope === who.personalScope;
  if (!isOwn || !isWithinLease(row.savedAt) || !isRemindersReply(row.payload) || !who.holds()) return undefined;
  if (row.payload.actorRef !== personalActorRef) return undefined;
  return Response.json({ ...row.payload, offlineSavedAt: row.savedAt });
}
