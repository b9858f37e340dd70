// A photographer's week of open places without a network, behind `TarkelPWA.readShiftWeek`.
import type { Reply } from "../../contracts/reply";
import { defineEntry } from "../../lib/define-entry";
import { asRecord, asText, parseJson } from "../../lib/parse";
import { shiftActionsSnapshot } from "./outbox/confirmations";
import { accessFence, actingProfile, type Fence } from "./outbox/fence";
import { distrustIdentity, isWithinLease, leasedIdentity, rememberActor, snapshotRow } from "./outbox/identity-record";
import { reconcileScoped } from "./outbox/reconcile";
import { canWriteShifts } from "./outbox/rights";

/**
 * One kept week as it lies in the store. `savedAt` is the device's own clock at the moment of
 * keeping; the lease is measured from it, and the screen gets it as `offlineSavedAt`.
 */
interface ShiftWeekSnapshot {
  schema: 1;
  actorRef: string;
  payload: Reply;
  savedAt: number;
}

/**
 * What one read carries through its awaits. The fence is taken when the read begins, while
 * `isAllowed` is asked anew at each call, so a change of account in between is noticed.
 */
interface WeekRead {
  path: string;
  week: string;
  fence: Fence;
  isAllowed(): boolean;
}

/**
 * Anchored at both ends: a path with a further query parameter does not match and goes to plain
 * `fetch`.
 */
const WEEK_PATH = /^\/api\/my\/open-slots\?week=(\d{4}-\d\d-\d\d)$/;

/**
 * The actor is part of the key, so two accounts on one device do not share a row for the same
 * week.
 */
const rowId = ({ fence, path }: WeekRead) => `${fence.actor}|${path}`;

/**
 * Asked both before a reply is kept and before a kept one is shown. The profile is read at each
 * call, so a row kept for another employee or city is refused later too.
 */
function isOwnWeek(reply: Reply, week: string): boolean {
  const profile = actingProfile();
  return (
    reply.ok === true &&
    reply.offlineWriteProtocol === 1 &&
    asText(reply.employeeId) === asText(profile?.employee_id) &&
    reply.city === profile?.city &&
    reply.weekStart === week &&
    [reply.openSlots, reply.mine].every(Array.isArray)
  );
}

async function keptWeek(read: WeekRead): Promise<ShiftWeekSnapshot | undefined> {
  const [row, identity] = await Promise.all([snapshotRow<ShiftWeekSnapshot>(rowId(read)), leasedIdentity(read.fence)]);
  const isUsable = identity && row?.schema === 1 && isWithinLease(row.savedAt) && isOwnWeek(row.payload, read.week);
  // Asked after both store reads, since access may have ended while they ran.
  return isUsable && read.isAllowed() ? row : undefined;
}

function asSavedReply({ payload, savedAt }: ShiftWeekSnapshot): Response {
  return Response.json({ ...payload, offlineSavedAt: savedAt });
}

function readOf(path: string): WeekRead | undefined {
  const week = WEEK_PATH.exec(path)?.[1];
  const [profile, fence] = [actingProfile(), accessFence()];
  const hasAccess = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const isAllowed = () => hasAccess() && fence.holds();
  // Undefined sends the reader to plain `fetch` and makes `shiftWeekSaved` answer nothing.
  return week && isAllowed() && canWriteShifts(profile, profile?.city) ? { path, week, fence, isAllowed } : undefined;
}

async function shiftWeekSaved(path: string): Promise<Response | undefined> {
  const read = readOf(path);
  const row = read && (await keptWeek(read));
  return row && asSavedReply(row);
}

function createReader() {
  /** Per week, the number of the newest read that was kept. A slower, older one must not take its place. */
  const keptTurns = new Map<string, number>();
  // One counter for all weeks. If read 1 is slow and read 2 of the same week is kept first, the
  // map holds 2; read 1 then finds 1 < 2 and answers the kept copy.
  let turns = 0;

  /** Answers the newer copy when another read has overtaken this one. */
  async function keep(read: WeekRead, turn: number, payload: Reply, confirmedBefore: string[]) {
    await rememberActor(read.isAllowed);
    if (turn < (keptTurns.get(rowId(read)) ?? 0)) return keptWeek(read);
    // Claimed before the row is written and with no await since the comparison, so an older read
    // arriving during the write is already turned away.
    keptTurns.set(rowId(read), turn);
    const row: ShiftWeekSnapshot = { schema: 1, actorRef: read.fence.actor, payload, savedAt: Date.now() };
    await snapshotRow(rowId(read), row, read.isAllowed);
    await reconcileScoped(read.path, payload, confirmedBefore);
    return undefined;
  }

  async function readThrough(read: WeekRead, init?: RequestInit): Promise<Response> {
    const turn = ++turns;
    // A device that can store nothing still shows what the server says.
    const nothing = () => undefined;
    // Taken before the request leaves. An action confirmed while the request is under way is
    // therefore missing from the list, as the reply may not reflect it yet.
    const before = await shiftActionsSnapshot().catch(nothing);
    let response: Response;
    try {
      response = await fetch(read.path, init);
    } catch (error) {
      // A caller who aborted gets the error, not a copy.
      const copy = init?.signal?.aborted ? undefined : await keptWeek(read).catch(nothing);
      if (!copy) throw error;
      return asSavedReply(copy);
    }
    // A refusal that arrives after the fence has fallen belongs to the former account and must not
    // count against the present one.
    if ([401, 403].includes(response.status) && read.fence.holds()) distrustIdentity();
    if (!response.ok) return response;
    const reply = asRecord(
      parseJson(
        await response
          .clone()
          .text()
          .catch(() => ""),
      ),
    );
    // The saved reads answered for the network. Their copy is cut down to what can be shown, and ours is whole.
    const isSaved = "offlineSavedAt" in reply;
    if (!isSaved && !(isOwnWeek(reply, read.week) && read.isAllowed())) return response;
    const confirmedBefore = before?.confirmed.map(({ id }) => id) ?? [];
    const copy = await (isSaved ? keptWeek(read) : keep(read, turn, reply, confirmedBefore)).catch(nothing);
    return copy ? asSavedReply(copy) : response;
  }

  return (path: string, init?: RequestInit): Promise<Response> => {
    const read = (init?.method ?? "GET") === "GET" ? readOf(path) : undefined;
    return read ? readThrough(read, init) : fetch(path, init);
  };
}

export default defineEntry({
  offersQuietly: ["shiftWeekReader", "shiftWeekSaved"],
  mount() {
    // One reader per mount, so its callers share the turns; a reader for each call would lose the
    // order between them.
    const reader = createReader();
    return { shiftWeekReader: async () => reader, shiftWeekSaved };
  },
});
