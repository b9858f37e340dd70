// One record's files. It outlives the dialog: what did not get through is still there at the next opening.
import type { StillCurrent } from "../../contracts/globals/shell";
import type { Host } from "../../contracts/host";
import type { FinanceReceiptsRequest, ReceiptCollection } from "../../contracts/receipts";
import { parseCollection, receiptActor } from "../../lib/domain/receipts";
import { globals } from "../../lib/globals";
import { accepted, readJson, UPLOAD_LIMIT_MS } from "../../lib/net/api";
import { newClientKey } from "../../lib/net/client-key";
import { server } from "../../lib/net/direct";
import { errorMessage } from "../../lib/parse";
import { createCommand } from "../../lib/screen/command";
import { readBase64 } from "../../lib/screen/files/content";
import { flawOf, PROOF_LIMITS } from "../../lib/screen/files/intake";
import { dropReceipt, keepReceipt, keptReceipts } from "../../lib/screen/files/kept-receipts";
import { createUploads } from "../../lib/screen/files/uploads";
import { isFailed } from "../../lib/screen/outcome";
import type { ReceiptsRecord } from "./record";

const LIST_FAILED = "Не удалось проверить чеки";

export type Session = ReturnType<typeof createSession>;

export function createSession(host: Pick<Host, "state" | "capture">, record: ReceiptsRecord, repaint: () => void) {
  const { state } = host;
  const { path, params } = record;
  const direct = { state, transport: server };
  const attach = createCommand(direct, { failure: "Не удалось загрузить чек", limitMs: UPLOAD_LIMIT_MS });
  const detach = createCommand(direct, { failure: "Не удалось удалить чек", keyField: false });
  const keys = new WeakMap<File, string>();
  const view: { listed?: ReceiptCollection; error: string } = { error: "" };
  let request: FinanceReceiptsRequest = { isCurrent: () => false };
  let isSameView: StillCurrent = () => true;
  let running = 0;
  let work = Promise.resolve();

  // What is under way goes on when the person leaves the screen, but never in another account's name.
  const isSameActor = () => receiptActor(state) === record.actor;
  const isCurrent = () => isSameActor() && isSameView() && request.isCurrent();

  const uploads = createUploads({
    changed: repaint,
    keyFor(file) {
      // After a lost page the person may pick the file anew that is listed already.
      const isSame = ({ file: other }: { file: File }) =>
        [other.name, other.size, other.lastModified].join() === [file.name, file.size, file.lastModified].join();
      const twin = uploads.waiting.find(isSame);
      const key = keys.get(file) ?? twin?.key ?? request.clientKeyFor?.(file) ?? newClientKey();
      keys.set(file, key);
      return key;
    },
    async send(file, clientKey) {
      const flaw = flawOf(file, PROOF_LIMITS);
      if (flaw) throw new Error(flaw);
      const body = { ...params, name: file.name, type: file.type, dataBase64: await readBase64(file) };
      if (!isSameActor()) return { kind: "ignored" };
      const outcome = await attach.send({ path, key: clientKey, body, fileBytes: file.size });
      if (outcome.kind === "accepted") await dropReceipt(clientKey);
      return outcome;
    },
  });
  const restored = keptReceipts(record.scope).then((receipts) => {
    for (const { key, file } of receipts) keys.set(file, key);
    if (receipts.length) uploads.add(receipts.map(({ file }) => file));
  });

  /** All of them before the first one leaves. */
  async function keepAll(): Promise<void> {
    const sound = uploads.waiting.filter(({ file }) => !flawOf(file, PROOF_LIMITS));
    await Promise.all(sound.map(({ key, file }) => keepReceipt({ key, file, scope: record.scope })));
  }

  async function list(): Promise<void> {
    const reply = accepted(await readJson(server, path, params), LIST_FAILED);
    if (!Array.isArray(reply.items)) throw new Error("Сервер не подтвердил список чеков. Обнови данные.");
    if (!isSameActor()) return;
    const listed = parseCollection({ items: reply.items, missing: reply.missing });
    view.listed = listed;
    if (record.kind === "shipment" && record.city) globals.invalidateShipmentReads(record.city);
    try {
      await request.onChange?.(listed.count || listed.missing ? listed : null);
    } catch (error) {
      throw new Error("Чеки сохранены. Обнови основной экран.", { cause: error });
    }
  }

  /** One after another, and each ends with a fresh list: only the server knows what an unanswered request did. */
  function run(change?: () => Promise<void>): Promise<void> {
    const keepError = (error: unknown) => {
      view.error ||= errorMessage(error, LIST_FAILED);
    };
    running++;
    work = work.then(async () => {
      view.error = "";
      repaint();
      await change?.().catch(keepError);
      await list().catch(keepError);
      running--;
      repaint();
    });
    repaint();
    return work;
  }

  function announceUpload(isUploading: boolean): void {
    const { uploadKey } = record;
    if (!uploadKey) return;
    const hasUnsentFiles = uploads.waiting.some(({ file }) => !flawOf(file, PROOF_LIMITS));
    if (isUploading || hasUnsentFiles) state.receiptUploadByKey[uploadKey] = isUploading ? "uploading" : "error";
    else delete state.receiptUploadByKey[uploadKey];
    request.onUpload?.();
  }

  return {
    record,
    view,
    uploads,
    isCurrent,
    isBusy: () => running > 0,
    canAttach: () => isCurrent() && request.canAttach?.() === true,
    canDelete: () => isCurrent() && request.canDelete?.() === true,
    /** From now on this opener's rights hold, and it hears of changes. */
    serve(next: FinanceReceiptsRequest): void {
      request = next;
      if (record.kind === "shipment") isSameView = host.capture();
    },
    refresh: () => run(),
    /** Sends these files and those that still wait. */
    async send(files: readonly File[] = []): Promise<void> {
      await restored;
      uploads.add(files);
      return run(async () => {
        announceUpload(true);
        await keepAll();
        await uploads.send();
        announceUpload(false);
      });
    },
    drop(clientKey: string): void {
      uploads.drop(clientKey);
      void dropReceipt(clientKey);
      announceUpload(uploads.progress !== undefined);
    },
    remove: (fileId: string) =>
      run(async () => {
        const outcome = await detach.send({ path, method: "DELETE", body: { ...params, fileId } });
        if (isFailed(outcome)) throw new Error(outcome.message);
      }),
  };
}
