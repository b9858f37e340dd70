// The day's checks as the cabinet holds them, and how a receipt and the device's waiting checks enter the list.
import type { OutboxEntry, ProvenWrite } from "../../../contracts/outbox";
import type { PortalCheckRow } from "../../../contracts/portal-checks";
import type { Reply } from "../../../contracts/reply";
import { sumOf } from "../../../lib/domain/money";
import { asNumber, asRecord, asRecords, asText, isRecord } from "../../../lib/parse";
import { CHECK_PATH } from "../writes/intents";

export interface CheckRow extends Omit<PortalCheckRow, "editSecLeft"> {
  /** By the device's clock; 0 when the check cannot be corrected. */
  editableUntil: number;
}

export interface DayChecks {
  date: string;
  shiftTotal: number;
  count: number;
  checks: CheckRow[];
  rank: { label: string; emoji: string };
  streakDays: number;
  /** The city under whose lease a correction may wait on the device. */
  leaseCity: string;
}

export interface WaitingCheck {
  key: string;
  amount: number;
  /** When it was entered. */
  madeAt: string;
  /** Its business day, unless that is the running one. */
  day?: string;
  /** Why the outbox has given up on it. */
  problem?: string;
  /** Nothing but the person's word is needed to send it once more. */
  mayRetry?: boolean;
  /** It is not in the outbox, so only the person can send it again. */
  needsRepeat?: boolean;
}

function parseRow(check: Record<string, unknown>, readAt: number): CheckRow {
  const secondsLeft = asNumber(check.editSecLeft);
  return {
    id: asText(check.id),
    client_key: asText(check.client_key),
    amount: asNumber(check.amount),
    at: asText(check.at),
    source: asText(check.source),
    sourceLabel: asText(check.sourceLabel),
    voided: Boolean(check.voided),
    deletionReason: asText(check.deletionReason),
    deletedBy: asText(check.deletedBy),
    movedTo: asText(check.movedTo),
    correction: parseCorrection(check.correction),
    editableUntil: secondsLeft > 0 ? readAt + secondsLeft * 1000 : 0,
    _offlineCurrent: check._offlineCurrent,
  };
}

export function parseCorrection(correction: unknown): PortalCheckRow["correction"] {
  if (!isRecord(correction)) return undefined;
  return { before: asNumber(correction.before), reason: asText(correction.reason), by: asText(correction.by) };
}

const takingsOf = ({ amount, voided }: CheckRow) => (voided ? 0 : amount);

function parseGame(game: unknown): Pick<DayChecks, "rank" | "streakDays"> {
  const { rank, streakDays } = asRecord(game);
  const { label, emoji } = asRecord(rank);
  return { rank: { label: asText(label), emoji: asText(emoji) || "🔰" }, streakDays: asNumber(streakDays) };
}

export function parseDayChecks(reply: Reply): DayChecks {
  // The edit windows of a saved copy ran from the moment it was read.
  const readAt = asNumber(reply.offlineSavedAt, Date.now());
  const checks = asRecords(reply.checks).map((check) => parseRow(check, readAt));
  return {
    date: asText(reply.date),
    shiftTotal: asNumber(reply.shiftTotal, sumOf(checks, takingsOf)),
    count: asNumber(reply.count, checks.length),
    checks,
    ...parseGame(reply.game),
    leaseCity: asText(asRecord(reply.offlineOperations).city),
  };
}

/**
 * A proven receipt in the list. The first of a new day begins its list; one of an earlier day, such as last night's that has
 * waited, changes nothing. Receipts come in any order, and the total of each knows of others: only its own sum is added.
 */
export function withReceipt(day: DayChecks, receipt: Reply, key: string, cameAt = Date.now()): DayChecks {
  const date = asText(receipt.dayDate);
  const row = { ...parseRow({ source: "manual", ...asRecord(receipt.check) }, cameAt), client_key: key };
  // A list that has it is as new, and knows of later corrections.
  if (date < day.date || day.checks.some(({ id }) => id === row.id)) return day;
  const known = date === day.date ? day : { checks: [], count: 0, shiftTotal: 0 };
  return {
    ...day,
    date,
    checks: [row, ...known.checks],
    count: known.count + 1,
    shiftTotal: known.shiftTotal + takingsOf(row),
    ...parseGame(receipt.game),
  };
}

/** A confirmed correction. */
export function withCorrection(
  day: DayChecks,
  { id, amount, _offlineCurrent }: Pick<CheckRow, "id" | "amount" | "_offlineCurrent">,
): DayChecks {
  const old = day.checks.find((check) => check.id === id);
  if (!old) return day;
  const checks = day.checks.map((check) => (check === old ? { ...check, amount, _offlineCurrent } : check));
  return { ...day, checks, shiftTotal: day.shiftTotal + amount - old.amount };
}

export function withProven(day: DayChecks, { path, body, receipt, savedAt }: ProvenWrite): DayChecks {
  if (path === CHECK_PATH) return withReceipt(day, receipt, asText(body.client_key), savedAt);
  return withCorrection(day, parseRow(asRecord(receipt.check), savedAt));
}

export function waitingOf({ body, status, lastError, conflict }: OutboxEntry): WaitingCheck {
  return {
    key: asText(body.client_key),
    amount: asNumber(body.amount),
    madeAt: asText(body.source_event_at),
    ...(status === "failed" && { problem: lastError, mayRetry: !conflict }),
  };
}

/** Newest first, each once. A check whose reply was lost still waits on the device, but the list has it already. */
export function stillWaiting(waiting: readonly WaitingCheck[], listed: readonly CheckRow[] = []): WaitingCheck[] {
  const known = new Set(listed.map(({ client_key }) => client_key));
  return waiting.filter(({ key }) => !known.has(key) && known.add(key)).reverse();
}
