// Files on their way to one expense, one after another, each under a key of its own.
import type { Host } from "../../../contracts/host";
import { UPLOAD_LIMIT_MS } from "../../../lib/net/api";
import { newClientKey } from "../../../lib/net/client-key";
import { asRecord, asText, errorMessage } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { readDataUrl } from "../../../lib/screen/files/content";
import { isFailed } from "../../../lib/screen/outcome";
import { MAX_EXPENSE_FILE_BYTES } from "./limits";
import { prepareExpenseFile } from "./prepare";
import { announceFileChange, filesPath } from "./records";

/** The lists hold the files as they were handed in, not their prepared copies. */
export interface ExpenseFileUploadResult {
  uploaded: File[];
  queued: File[];
  failed: File[];
  /** Why, for the person: one text per failed file. */
  problems: string[];
  /** An answer was lost, and the rest was not tried. */
  uncertain: boolean;
}

export interface UploadOptions {
  /** While true, somebody holds the files and will send them again: a lost one ends the run and is not queued. */
  isHeld?(): boolean;
  /** False for a file that was taken back meanwhile. */
  isWanted?(file: File): boolean;
  /** Before each file, counted from 1. */
  onFile?(place: number): void;
}

export type UploadFiles = ReturnType<typeof createUploader>;

export function createUploader(host: Host) {
  const attach = createCommand(host, { failure: "Сервер не подтвердил сохранение файла", limitMs: UPLOAD_LIMIT_MS });
  /** By the file as picked, so its prepared copy goes under the same key. */
  const expenseFileKeys = new WeakMap<File, string>();

  async function send(expenseId: string, source: File, { isHeld }: UploadOptions) {
    const file = await prepareExpenseFile(source);
    if (file.size > MAX_EXPENSE_FILE_BYTES) throw new RangeError(`«${file.name}» больше 20 МБ — пропущен`);
    const key = expenseFileKeys.get(source) ?? newClientKey();
    expenseFileKeys.set(source, key);
    const path = filesPath(expenseId);
    // The outbox fills in the same words. Another body under the same key would be refused.
    const facts = { name: file.name || "чек", type: file.type || "application/octet-stream" };
    const outcome = await attach.send({
      path,
      key,
      about: key,
      body: { ...facts, dataBase64: await readDataUrl(file) },
      proves: (reply) => reply.ok === true && asText(asRecord(reply.item).id) !== "",
    });
    if (outcome.kind === "accepted") announceFileChange(outcome.reply);
    if (!isFailed(outcome)) return "uploaded";
    const isLost = outcome.kind === "unanswered" && outcome.status === 0;
    if (isLost && isHeld?.()) return "uncertain";
    const outbox = globalThis.TarkelPWA;
    if (!isLost || !outbox) throw new Error(outcome.message);
    const meta = { kind: "expense-file", expenseId, fileName: facts.name } as const;
    await outbox.pwaEnqueue(path, { file, ...facts, clientKey: key }, meta);
    return "queued";
  }

  return async function finbUploadFilesFor(
    expenseId: string,
    files: readonly File[],
    options: UploadOptions = {},
  ): Promise<ExpenseFileUploadResult> {
    const result: ExpenseFileUploadResult = { uploaded: [], queued: [], failed: [], problems: [], uncertain: false };
    for (const [index, file] of files.entries()) {
      if (options.isWanted?.(file) === false) continue;
      options.onFile?.(index + 1);
      try {
        const end = await send(expenseId, file, options);
        if (end === "uncertain") return { ...result, uncertain: true };
        result[end].push(file);
      } catch (error) {
        result.failed.push(file);
        result.problems.push(error instanceof RangeError ? error.message : `«${file.name}»: ${errorMessage(error)}`);
      }
    }
    if (result.queued.length) void globalThis.TarkelPWA?.pwaFlushQueue();
    return result;
  };
}
