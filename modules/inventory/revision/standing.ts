// How a stock-take stands with what this device has sent laid over it. All of it follows from the last read and the
// outbox, so a reload, another tab and a refusal need nothing of their own.
import type {
  InventoryRevision,
  InventoryRevisionLine,
  RevisionCounts,
  RevisionReply,
  RevisionVerdict,
} from "../../../contracts/inventory";
import type { OutboxEntry } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { asNumber, asRecord, asText } from "../../../lib/parse";
import type { FollowedWrite } from "../../../lib/screen/follow";

/** A mark that the server has not confirmed, or that was confirmed after the last read. */
interface Proposal {
  key: string;
  verdict: RevisionVerdict;
  actual: number;
  comment: string;
}

export interface Refusal {
  message: string;
  entry: OutboxEntry;
}

interface RefusedMark extends Refusal {
  mark: Proposal;
  /** When the mark was made that it was to replace, empty for none. */
  madeOn: string;
}

export interface Standing {
  /** By line. */
  proposals: ReadonlyMap<number, Proposal>;
  refusals: ReadonlyMap<number, RefusedMark>;
  /** With the proposals. Progress and finish go by these; chips and filters by the revision's own. */
  counts: RevisionCounts;
  /** The finish is on its way. */
  isFinishing: boolean;
  finishRefusal?: Refusal;
}

/** The saved list's forms write the members in camel case. */
const memberOf = ({ body }: FollowedWrite, snake: string, camel: string) => asNumber(body[snake] ?? body[camel]);
const isOf = ({ body }: FollowedWrite, ...operations: string[]) => operations.includes(asText(body.offlineOperation));

function hasBeenRead(write: FollowedWrite, { checked_at }: InventoryRevisionLine): boolean {
  return write.state !== "confirmed" || asText(asRecord(write.baseline).checked_at) <= (checked_at ?? "");
}

function countsOf(verdicts: readonly RevisionVerdict[]): RevisionCounts {
  const marked = (wanted: RevisionVerdict) => verdicts.filter((verdict) => verdict === wanted).length;
  const [ok, diff, missing] = [marked("ok"), marked("diff"), marked("missing")];
  return { total: verdicts.length, checked: ok + diff + missing, ok, diff, missing };
}

/** The server takes a count that agrees with the books for "in place". */
function proposalOf(write: FollowedWrite, { qty_expected: expected }: InventoryRevisionLine): Proposal {
  const { key, body } = write;
  const comment = asText(body.comment);
  if (body.verdict === "missing") return { key, verdict: "missing", actual: 0, comment };
  const actual = body.verdict === "diff" ? memberOf(write, "qty_actual", "qtyActual") : expected;
  return { key, verdict: actual === expected ? "ok" : "diff", actual, comment };
}

const refusalOf = (write: FollowedWrite | undefined): Refusal | undefined =>
  write?.state === "refused" ? { message: write.message, entry: write.entry } : undefined;

export function standingOf(revision: InventoryRevision, writes: readonly FollowedWrite[]): Standing {
  const own = writes.filter((write) => memberOf(write, "audit_id", "auditId") === revision.id);
  const checks = own.filter((write) => isOf(write, "inventory.audit_check"));
  const [proposals, refusals] = [new Map<number, Proposal>(), new Map<number, RefusedMark>()];
  for (const line of revision.lines) {
    const last = checks.findLast(
      (write) => memberOf(write, "line_id", "lineId") === line.id && write.state !== "removed",
    );
    const refusal = refusalOf(last);
    if (last && refusal) {
      const madeOn = asText(asRecord(last.body.expectedCurrent).checked_at);
      refusals.set(line.id, { ...refusal, mark: proposalOf(last, line), madeOn });
    }
    if (!last || refusal || (last.state !== "waiting" && hasBeenRead(last, line))) continue;
    proposals.set(line.id, proposalOf(last, line));
  }
  const finish = own.findLast(
    (write) => isOf(write, "inventory.audit_finish", "inventory.audit_apply") && write.state !== "removed",
  );
  return {
    proposals,
    refusals,
    counts: countsOf(revision.lines.map(({ id, verdict }) => proposals.get(id)?.verdict ?? verdict)),
    isFinishing: finish?.state === "waiting" || finish?.state === "confirmed",
    finishRefusal: refusalOf(finish),
  };
}

/** Of a city that has no revision yet. One that was confirmed for an earlier month has long been finished. */
export function startOf(
  writes: readonly FollowedWrite[],
  { city, offlineCurrent }: Pick<RevisionReply, "city" | "offlineCurrent">,
): FollowedWrite | undefined {
  return writes.findLast(
    ({ state, body }) =>
      body.offlineOperation === "inventory.audit_start" &&
      body.expectedCity === city &&
      (state !== "confirmed" || isCanonicallyEqual(body.expectedCurrent, offlineCurrent)),
  );
}

/**
 * Whether this device has sent a photo of the line. One that waits is a proof too, since it reaches the server before the
 * finish does, and one that has just arrived may not be in the last read yet.
 */
export function hasSentPhoto(writes: readonly FollowedWrite[], lineId: number): boolean {
  const removed = writes.filter((write) => isOf(write, "inventory.audit_photo_delete")).map(({ body }) => body.fileId);
  return writes.some(
    (write) =>
      isOf(write, "inventory.audit_photo_upload") &&
      memberOf(write, "line_id", "lineId") === lineId &&
      (write.state === "waiting" || (write.state === "confirmed" && !removed.includes(write.id))),
  );
}
