import type { Reply } from "../../../contracts/reply";
import type { MoneyClaims, ServerId, ShiftContent, ShiftRevision, WorkdayRow } from "../../../contracts/workday";
import { parseMoney } from "../../../lib/domain/money";
import { asNumber, asRecord, asText } from "../../../lib/parse";
import { noteShown, takePlanned } from "../merge/shown-version";
import { isSameAmount, referralFingerprint, rowFingerprint, rowIdentityFingerprint } from "../row-codec/compare";
import {
  amountText,
  asServerId,
  COLUMNS,
  levelOfCode,
  readChecksInQuestion,
  readReferral,
} from "../row-codec/read-row";
import { clearSaveTrouble, isTransientReply, markSettled } from "../writes";

type Shift = Record<string, unknown>;

export type SaveVerdict =
  | { kind: "accepted"; shift: Shift }
  | { kind: "queued"; clientKey: string }
  /** The server no longer has the shift. */
  | { kind: "gone" }
  /** `shiftId`: the row's person already has this shift, which the row did not know of. */
  | { kind: "conflict"; message: string; revision: ShiftRevision; shiftId: ServerId | null }
  | { kind: "unanswered" | "refused"; message: string };

// Only the shift itself: «Сотрудник не найден» must not make a second shift.
const SHIFT_NOT_FOUND = /(?:^|[^а-яё])(?:выход|смена)\s+(?:[^а-яё\s]+\s+)?не найд/i;

export function judgeSaveReply(row: Pick<WorkdayRow, "id" | "savedId">, status: number, data: Reply): SaveVerdict {
  if (data.queued === true) return { kind: "queued", clientKey: asText(data.clientKey) };
  const isSuccess = status >= 200 && status < 300;
  const shift = asRecord(data.shift);
  const id = asText(shift.id).trim();
  const isThisRow =
    id !== "" &&
    (row.savedId === null || id === String(row.savedId)) &&
    (asText(shift.client_key) || row.id) === row.id;
  if (isSuccess && data.ok === true && isThisRow) return { kind: "accepted", shift };

  const message = data.error || `Ошибка сохранения (${status})`;
  const revision = asServerId(data.revision);
  if (status === 409 && data.code === "WORK_SHIFT_REVISION_CONFLICT" && revision !== null) {
    return { kind: "conflict", message, revision, shiftId: asServerId(data.shift_id) };
  }
  if (isTransientReply(status, data)) return { kind: "unanswered", message };
  if (!isSuccess && row.savedId !== null && SHIFT_NOT_FOUND.test(message)) return { kind: "gone" };
  return { kind: "refused", message };
}

/** The row as it went out, to tell the operator's later edits from the server's tidying. */
export interface SentRow {
  content: ShiftContent;
  /** The amounts that the request carried. */
  carried: MoneyClaims;
  referral: string;
  /** The operator touched the level again, if only to choose the same one. */
  levelChosenSince: boolean;
}

function takeIdentity(row: WorkdayRow, shift: Shift): void {
  for (const field of ["employee", "employee_id", "phone", "telegram"] as const) {
    if (COLUMNS[field] in shift) row[field] = asText(shift[COLUMNS[field]]).trim();
  }
}

function takeAmounts(row: WorkdayRow, shift: Shift, sent: SentRow): void {
  for (const field of ["revenue", "bonus"] as const) {
    if (sent.carried[field] && isSameAmount(row[field], sent.content[field])) delete row._dirtyMoney?.[field];
    const isUntouched = row[field] === sent.content[field] && !row._dirtyMoney?.[field];
    if (isUntouched && field in shift && !isSameAmount(row[field], asNumber(shift[field]))) {
      row[field] = amountText(shift[field]);
    }
  }
  row._serverRevenue = asNumber(shift.revenue);
  row._checksInQuestion = readChecksInQuestion(shift.checks_in_question);
}

/** Lays an acknowledgement under whatever the operator typed while it was on its way. */
export function applyAcknowledgement(row: WorkdayRow, shift: Shift, sent: SentRow) {
  const told = Object.entries(COLUMNS).filter(([, column]) => column in shift);
  takePlanned(row, [sent.content], Object.fromEntries(told.map(([field, column]) => [field, asText(shift[column])])));
  const levelChanged = row.status !== sent.content.status || sent.levelChosenSince;
  const changed = levelChanged || rowFingerprint(row) !== rowFingerprint(sent.content);
  const identityChanged = rowIdentityFingerprint(row) !== rowIdentityFingerprint(sent.content);
  // Takings typed just now know nothing of a check that this reply is the first to show. On the old revision
  // the server refuses them and the operator sees both sums; on the new one they would swallow the check.
  const typedOverUnseenCheck =
    !sent.carried.revenue &&
    row.revenue !== sent.content.revenue &&
    asNumber(shift.revenue) !== parseMoney(sent.content.revenue);

  row.savedId = asServerId(shift.id);
  if (!typedOverUnseenCheck) {
    row._revision = asServerId(shift.revision) ?? row._revision ?? "";
    const revenue = "revenue" in shift ? amountText(shift.revenue) : sent.content.revenue;
    const _checkCount = asNumber(shift.check_count, row._checkCount);
    const _checkTotal = asNumber(shift.check_total, row._checkTotal);
    noteShown(row, { ...sent.content, revenue, _revision: row._revision, _checkCount, _checkTotal });
  }
  clearSaveTrouble(row);
  takeAmounts(row, shift, sent);
  if (!identityChanged) takeIdentity(row, shift);
  row._firstShiftDate = asText(shift.first_shift_date);
  if (!identityChanged && !levelChanged) row.status = levelOfCode(shift.level_code) ?? row.status;
  if (!row._referralSelectionPending && referralFingerprint(row) === sent.referral) {
    Object.assign(row, readReferral({ ...row, ...shift }, row.status));
  }
  if (changed) row._pendingSave = true;
  else markSettled(row);
  return { identityChanged };
}
