// Files on their way to one expense, one after another, each under a key of its own.
import type { Host } from "../../../contracts/host";
import type { KeptWrite } from "../../../contracts/outbox";
import { UPLOAD_LIMIT_MS } from "../../../lib/net/api";
import { newClientKey } from "../../../lib/net/client-key";
import { asRecord, asText, errorMessage } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { readDataUrl } from "../../../lib/screen/files/content";
import { isFailed } from "../../../lib/screen/outcome";
import { MAX_EXPENSE_FILE_BYTES } from "./limits";
import { prepareExpenseFile } from "./prepare";
import { announceFileChange, filesPath } from "./records";

const TOO_LARGE = 413;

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

interface UploadOptions {
  /** While true, somebody holds the files and will send them again: a lost answer ends the run. */
  isHeld?(): boolean;
  /** False for a file that was taken back meanwhile. */
  isWanted?(file: File): boolean;
  /** Before each file, counted from 1. */
  onFile?(place: number): void;
}

interface Parcel {
  path: string;
  file: File;
  key: string;
  facts: { name: string; type: string };
  /** Its place in the outbox, or why it has none. */
  kept: KeptWrite | undefined;
  unkept: string;
}

export type ExpenseUploader = ReturnType<typeof createUploader>;

export function createUploader(host: Host) {
  const attach = createCommand(host, { failure: "Сервер не подтвердил сохранение файла", limitMs: UPLOAD_LIMIT_MS });
  /** By the file as picked, so its prepared copy goes under the same key. */
  const expenseFileKeys = new WeakMap<File, string>();
  const parcels = new WeakMap<File, Promise<Parcel>>();
  /** Those that wait for their expense, or for the next press in its form. */
  const held = new WeakMap<File, Parcel>();
  /** Where the outbox sends those that it got from a form. Under another path the same key would be refused. */
  const handedTo = new WeakMap<File, string>();

  async function makeParcel(expenseId: string, source: File): Promise<Parcel> {
    const path = handedTo.get(source) ?? filesPath(expenseId);
    const waiting = held.get(source);
    if (waiting?.kept) {
      // Where the device's storage fails, it stays under the creation's key, by which the server finds the expense as well.
      await waiting.kept.moveTo(path, { expenseId }).catch(() => undefined);
      held.delete(source);
      return Object.assign(waiting, { path });
    }
    const file = await prepareExpenseFile(source);
    if (file.size > MAX_EXPENSE_FILE_BYTES) throw new RangeError(`«${file.name}» больше 20 МБ — пропущен`);
    const key = expenseFileKeys.get(source) ?? newClientKey();
    expenseFileKeys.set(source, key);
    // The outbox fills in the same words. Another body under the same key would be refused.
    const facts = { name: file.name || "чек", type: file.type || "application/octet-stream" };
    const parcel: Parcel = { path, file, key, facts, kept: undefined, unkept: "" };
    const meta = { kind: "expense-file", expenseId, fileName: facts.name } as const;
    try {
      parcel.kept = await globalThis.TarkelPWA?.keepWrite(path, { file, ...facts, clientKey: key }, meta);
    } catch (error) {
      parcel.unkept = errorMessage(error);
    }
    return parcel;
  }

  /** After this the file is on the device, whatever becomes of the page. */
  function pack(expenseId: string, source: File): Promise<Parcel> {
    const parcel = makeParcel(expenseId, source);
    parcels.set(source, parcel);
    return parcel;
  }

  async function send(source: File, parcel: Parcel, { isHeld }: UploadOptions) {
    const { path, file, key, facts, kept, unkept } = parcel;
    const outcome = await attach.send({
      path,
      key,
      about: key,
      body: { ...facts, dataBase64: await readDataUrl(file) },
      fileBytes: file.size,
      proves: (reply) => reply.ok === true && asText(asRecord(reply.item).id) !== "",
    });
    if (outcome.kind === "accepted") announceFileChange(outcome.reply);
    // A gateway's error page or a café's sign-in page has refused nothing. A file that is too large stays so.
    const isTurnedAway = outcome.kind === "unanswered" && ![0, TOO_LARGE].includes(outcome.status);
    const isKeptByForm = isTurnedAway && isHeld?.() === true;
    // After the next sign-in the outbox sends what has met an ended session.
    const isLost = isFailed(outcome) && !isKeptByForm && (isTurnedAway || [0, 401].includes(outcome.status));
    if (isKeptByForm) held.set(source, parcel);
    else if (isLost) await kept?.handOver();
    else if (outcome.kind !== "ignored") await kept?.drop();
    if (!isFailed(outcome)) return "uploaded";
    if (isLost && isHeld?.()) return "uncertain";
    if (isLost && kept) return "queued";
    throw new Error((isLost && unkept) || outcome.message);
  }

  async function finbUploadFilesFor(
    expenseId: string,
    files: readonly File[],
    options: UploadOptions = {},
  ): Promise<ExpenseFileUploadResult> {
    const result: ExpenseFileUploadResult = { uploaded: [], queued: [], failed: [], problems: [], uncertain: false };
    function fail(file: File, error: unknown): void {
      result.failed.push(file);
      result.problems.push(error instanceof RangeError ? error.message : `«${file.name}»: ${errorMessage(error)}`);
    }

    const packed: [place: number, file: File, parcel: Parcel][] = [];
    options.onFile?.(1);
    for (const [index, file] of files.entries()) {
      if (options.isWanted?.(file) === false) continue;
      await pack(expenseId, file).then(
        (parcel) => packed.push([index + 1, file, parcel]),
        (error) => fail(file, error),
      );
    }
    for (const [place, file, parcel] of packed) {
      if (options.isWanted?.(file) === false) continue;
      if (result.uncertain) {
        await parcel.kept?.handOver();
        continue;
      }
      options.onFile?.(place);
      try {
        const end = await send(file, parcel, options);
        if (end === "uncertain") result.uncertain = true;
        else result[end].push(file);
      } catch (error) {
        fail(file, error);
      }
    }
    return result;
  }

  /**
   * Until the expense is proven, and the form done with them. Should the page go before that, the outbox sends them. Of an
   * expense that has no id yet the server knows the key of its creation: `local-<key>`.
   */
  async function hold(expenseId: string, files: readonly File[]): Promise<void> {
    for (const file of files) {
      // One that is too large is told of when its turn comes.
      const parcel = await pack(expenseId, file).catch(() => undefined);
      if (parcel) held.set(file, parcel);
    }
  }

  /**
   * "drop": their expense was refused. "handOver": it may exist, and the form is gone. Answers those that the device has
   * not stored.
   */
  async function letGo(files: readonly File[], end: "drop" | "handOver"): Promise<File[]> {
    const unkept: File[] = [];
    for (const file of files) {
      const { kept, path = "" } = held.get(file) ?? {};
      held.delete(file);
      if (kept && end === "handOver") handedTo.set(file, path);
      if (kept) await kept[end]();
      else unkept.push(file);
    }
    return unkept;
  }

  return {
    finbUploadFilesFor,
    hold,
    letGo,
    /** After a page had gone, the outbox was faster than the person: its receipts were refused, since no expense was there. */
    async sendRefused(clientKey: string): Promise<void> {
      const path = filesPath(`local-${clientKey}`);
      const waiting = (await globalThis.TarkelPWA?.queuedEntries().catch(() => [])) ?? [];
      for (const entry of waiting) {
        if (entry.path === path && entry.status === "failed") await globalThis.TarkelPWA?.retryEntry(entry);
      }
    },
    /** The person no longer wants it attached, perhaps while it is still being stored. */
    async takeBack(file: File): Promise<void> {
      const parcel = await parcels.get(file)?.catch(() => undefined);
      await parcel?.kept?.drop();
    },
  };
}
