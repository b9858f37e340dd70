import type { ScopedConfirmation } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { isCopy } from "../../../lib/device-copies";
import { addDaysIso, isCalendarDate } from "../../../lib/domain/dates";
import { HOUR_MS } from "../../../lib/durations";
import { asRecord, asRecords, asText, isRecord } from "../../../lib/parse";
import { slotOf } from "./bodies";
import { readConfirmations } from "./confirmation-rows";
import { type OpenTransaction, transactOutbox } from "./database";
import { isText } from "./domain-rules";
import { accessFence } from "./fence";
import { HIRING_OFFLINE_LEASE_MS } from "./identity-record";
import { isResourceWrite, isShiftWrite } from "./kinds";
import { OFFLINE } from "./state";

/** How confirmations and other rows leave the device once nothing needs them. */

function showsShift({ body }: ScopedConfirmation, read: URL, reply: Reply): boolean {
  const monday = asText(reply.weekStart);
  const { date } = slotOf(body);
  return (
    read.pathname === "/api/my/open-slots" &&
    reply.offlineWriteProtocol === 1 &&
    Array.isArray(reply.mine) &&
    reply.city === body.city &&
    asText(reply.employeeId) === body.expectedEmployeeId &&
    isCalendarDate(monday) &&
    date >= monday &&
    date <= addDaysIso(monday, 6)
  );
}

function showsHiringEdit({ path, body, receipt }: ScopedConfirmation, read: URL, reply: Reply): boolean {
  const list = path.startsWith("/api/leads/") ? "leads" : "interviews";
  const isItsList = read.pathname === `/api/${list}` && read.searchParams.get("city") === body.city;
  if (!isItsList || reply.offlineEditProtocol !== 2 || !Array.isArray(reply[list])) return false;
  const entityId = asText(asRecord(receipt.offlineReceipt).entityId);
  return !read.searchParams.has("date") || asRecords(reply.interviews).some(({ id }) => asText(id) === entityId);
}

function showsTasks({ receipt: { ids } }: ScopedConfirmation, reply: Reply): boolean {
  const listed = asRecords(reply.tasks ?? reply.items).map(({ id }) => Number(id));
  return Array.isArray(ids) && ids.every((id) => listed.includes(id));
}

function showsNote({ body }: ScopedConfirmation, { offlineWriteProtocol, notes, city }: Reply): boolean {
  return offlineWriteProtocol === 1 && isRecord(notes) && Object.values(notes).every(isText) && city === body.city;
}

function isShownBy(row: ScopedConfirmation, read: URL, reply: Reply, wasListed: boolean): boolean {
  const isSamePath = row.path === read.pathname;
  if (isSamePath && row.path === "/api/tasks") return showsTasks(row, reply);
  if (!wasListed || "offlineSavedAt" in reply) return false;
  if (isShiftWrite(row)) return showsShift(row, read, reply);
  return row.kind === "hiring-edit" ? showsHiringEdit(row, read, reply) : isSamePath && showsNote(row, reply);
}

/**
 * Removes the confirmations that a fresh read contains. `listedIds` are those from before the read began: one that
 * was written while it was on its way may be newer than its reply.
 */
export async function reconcileScoped(path: string, reply: Reply, listedIds: Iterable<string> = []): Promise<void> {
  const fence = accessFence();
  if (!fence.holds() || reply.ok !== true) return;
  const read = new URL(path, location.origin);
  const listed = new Set(listedIds);
  await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", async (open) => {
    const rows = await readConfirmations(open, fence.actor);
    if (!fence.holds()) throw new Error("Подтверждение требует сверки");
    for (const row of rows) {
      if (isShownBy(row, read, reply, listed.has(row.id))) open.store(OFFLINE.SNAPSHOTS).delete(row.id);
    }
  });
}

const CONFIRMATION_KEPT_MS = 48 * HOUR_MS;

type StoredRow = Partial<ScopedConfirmation> & {
  id: string;
  expiresAt?: number;
  newest?: number;
  requestVersion?: number;
};

function isSpent({ expiresAt, savedAt, newest, ...row }: StoredRow, now: number): boolean {
  if (row.type === "scoped-confirmation") return isResourceWrite(row) && now - (savedAt ?? 0) > CONFIRMATION_KEPT_MS;
  // A copy that names no end is answered for a day. `newest` is the moment of its last read.
  const end = expiresAt ?? (isCopy(row.id) ? (savedAt ?? newest ?? now) + HIRING_OFFLINE_LEASE_MS : now);
  return end < now;
}

/**
 * While anybody's write waits, only the copies go, which no write stands on: an entry may still need its predecessor's confirmation or its key. One that
 * was refused, or whose owner has left, can stay for months.
 */
export function sweepSpentRows(): Promise<void> {
  return transactOutbox([OFFLINE.STORE, OFFLINE.SNAPSHOTS], "readwrite", async ({ store, read }: OpenTransaction) => {
    const isAwaited = (await read(store(OFFLINE.STORE).count())) > 0;
    const request = store(OFFLINE.SNAPSHOTS).openCursor();
    for (let cursor = await read(request); cursor; cursor = await read(request)) {
      const row: StoredRow = cursor.value;
      const { id, requestVersion } = row;
      if (isSpent(row, Date.now()) && (!isAwaited || isCopy(id))) {
        // A read that is on its way will ask for its number.
        if (requestVersion === undefined) cursor.delete();
        else cursor.update({ id, requestVersion });
      }
      cursor.continue();
    }
  });
}
