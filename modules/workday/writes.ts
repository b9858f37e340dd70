import type { Host } from "../../contracts/host";
import type { Reply } from "../../contracts/reply";
import type { WorkdayRow } from "../../contracts/workday";
import { formatAmount, isMoneyText, parseMoney } from "../../lib/domain/money";
import { hasConflict } from "../../lib/domain/workday-row";
import { UPLOAD_LIMIT_MS } from "../../lib/net/api";
import { errorMessage } from "../../lib/parse";
import type { DayCommand } from "./commands/outbox";
import type { JsonAnswer, WorkdayContext } from "./context";
import { requestJsonTimed } from "./controller/requests";

/** What the saves of rows and of the plan have in common. */

export const SAVE_PAUSE_MS = 800;
export const QUEUED_ON_DEVICE = "Сохранено на устройстве — ждёт подтверждения сервера";
export const WAIT_FOR_QUEUE = "Дождитесь сверки очереди рабочего дня. Черновик сохранён";

export const BEHIND_REFUSED = "Предыдущее изменение требует сверки. Исходное предложение сохранено";

/** Nobody said no: the same write is worth another try, and it may even have been applied. */
export class TransientError extends Error {}

export function asTransient(error: unknown): never {
  throw new TransientError(errorMessage(error, "Нет сети — проверь подключение и повтори"), { cause: error });
}

/** For a reply that is no acknowledgement. Only a clear "no" is final; a garbled "yes" may have been applied. */
export function isTransientReply(status: number, data: Reply): boolean {
  if (status >= 200 && status < 300) return data.ok !== false || data.receiptUnknown === true;
  return status >= 500 || [408, 425, 429].includes(status);
}

function postJson(body: object): RequestInit {
  return { method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) };
}

/** A photo of a proof does not go up a phone's line in the time that other writes get. */
export function postTimed(context: WorkdayContext, path: string, body: object): Promise<JsonAnswer> {
  const limit = "proof" in body && body.proof ? UPLOAD_LIMIT_MS : undefined;
  return requestJsonTimed(context, path, postJson(body), limit);
}

/** Answers as a direct write would, with `queued` and the command's key. */
export async function queueOffline({ server, parts }: WorkdayContext, command: DayCommand): Promise<JsonAnswer> {
  const response = await parts.commands.queue(command);
  return { response, data: await server.readJsonSafe(response) };
}

/** In the currency of the open city. */
export function formatMoney({ city }: Host, amount: number): string {
  return formatAmount(amount, city.currency(), city.locale());
}

/** An unsent amount for a message. A text that is no number is quoted, not guessed at. */
export function typedMoney(host: Host, text: string): string {
  return isMoneyText(text) ? formatMoney(host, parseMoney(text)) : `«${text}»`;
}

export function describeTakings(host: Host, row: WorkdayRow): string {
  return `${row.employee || "Выход"} — ${typedMoney(host, row.revenue)}`;
}

/** For news about money that a toast could let slip by: it stays until the person has read it. */
export function showNotice(host: Host, title: string, lines: readonly string[], advice: string): void {
  void host.confirm([title, ...lines, "", advice].join("\n"), { notice: true, okLabel: "Понятно" });
}

/** The last attempt went wrong. A row that only waits for a connection or in the outbox has not failed. */
export function hasFailed(row: WorkdayRow): boolean {
  if (!row._unsynced) return false;
  const isWaiting = row._pendingSave && (row._retryableSaveError || row._offlinePendingClientKey);
  return hasConflict(row) || Boolean(row._saveError && !isWaiting);
}

/** The server holds the row as it is on screen. */
export function markSettled(row: WorkdayRow): void {
  row._pendingSave = false;
  delete row._unsynced;
  delete row._dirtyMoney;
  delete row._levelTouched;
  delete row._isTakenBack;
  if (row.employee) delete row._beside;
  delete row._routeDraftDirty;
  delete row._offlinePendingClientKey;
  delete row._offlineSentFingerprint;
  clearSaveTrouble(row);
}

/** The row and the server agree on the version that the next save builds on. */
export function clearSaveTrouble(row: WorkdayRow): void {
  delete row._saveError;
  delete row._retryableSaveError;
  delete row._conflictRevision;
  delete row._serverConflict;
  delete row._unansweredSaves;
}
