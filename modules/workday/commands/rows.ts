// A shift has one command in the outbox at a time. The row holds its key, and learns here what became of it.
import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import type { WorkdayRow } from "../../../contracts/workday";
import { asRecord } from "../../../lib/parse";
import { keepOwnVersion } from "../merge/reconcile";
import { compareChanges } from "../merge/shown-version";
import { moneyClaims, referralFingerprint, rowFingerprint } from "../row-codec/compare";
import { asServerId, rowFromShift } from "../row-codec/read-row";
import { applyAcknowledgement } from "../row-commands/save-reply";
import { QUEUED_ON_DEVICE } from "../writes";
import { hasBeenRefused, refusalOf } from "./outbox";

/** Answers whether the card has something new to say. */
export function showCommandOnRow(row: WorkdayRow, entry?: OutboxEntry): boolean {
  const isRefused = entry !== undefined && hasBeenRefused(entry);
  const message = isRefused ? refusalOf(entry) : QUEUED_ON_DEVICE;
  const isNews = row._saveError !== message;
  row._saveError = message;
  row._pendingSave = !isRefused;
  delete row._retryableSaveError;
  return isNews;
}

/** Behind the row's command; false when this page does not know what that one holds. */
export function isTypedSince(row: WorkdayRow): boolean {
  return ![undefined, rowFingerprint(row)].includes(row._offlineSentFingerprint);
}

/**
 * Whether the row's next save may take the refused command's place, for it says at least as much. A conflict may be with this
 * row's own save whose answer was lost before the network went: that save is compared with the server, a command is not.
 * Once the day has been closed and opened again, the row only knows which amounts have been typed since.
 */
export function mayReplace(row: WorkdayRow, { conflict, body }: OutboxEntry): boolean {
  if (row._offlineSentFingerprint !== undefined) return isTypedSince(row) || conflict !== undefined;
  const typed = moneyClaims(row);
  return row._unsynced === true && (typed.revenue || !("revenue" in body)) && (typed.bonus || !("bonus" in body));
}

/** The command has left the outbox; whatever the row still has to say goes by a save of its own. */
export function releaseRow(row: WorkdayRow): void {
  delete row._offlinePendingClientKey;
  delete row._offlineSentFingerprint;
  delete row._saveError;
  row._pendingSave = row._unsynced === true;
}

/**
 * Without a memory of what was sent (a command of another tab, a killed page or before the day was closed) what was typed
 * later stands on what the server says now. Takings that the command left out may have been moved by a check: a read tells.
 */
export function takeRowReceipt(row: WorkdayRow, command: WriteBody, receipt: Reply): void {
  const shift = asRecord(receipt.shift);
  const saves = row._unansweredSaves ?? [];
  const content = saves.find((save) => rowFingerprint(save.content) === row._offlineSentFingerprint)?.content;
  const carried = { revenue: "revenue" in command, bonus: "bonus" in command };
  if (content && asServerId(shift.id) !== null) {
    const referral = referralFingerprint({ ...row, ...content });
    applyAcknowledgement(row, shift, { content, carried, referral, levelChosenSince: false });
  } else if (row._unsynced && asServerId(shift.revision) !== null) {
    const server = rowFromShift(shift, row);
    const collisions = compareChanges(row, server)?.collisions;
    if (collisions && (carried.revenue || !collisions.includes("revenue"))) keepOwnVersion(row, server);
  }
  releaseRow(row);
}
