// One payment's files. It outlives the dialog: what did not get through is still there at the next opening.
import type { Host } from "../../contracts/host";
import type { ReceiptCollection, ReceiptsRequest, ReceiptTarget } from "../../contracts/receipts";
import { parseCollection, uploadKey } from "../../lib/domain/receipts";
import { accepted, readJson, UPLOAD_LIMIT_MS } from "../../lib/net/api";
import { server } from "../../lib/net/direct";
import { errorMessage } from "../../lib/parse";
import { createCommand } from "../../lib/screen/command";
import { readBase64 } from "../../lib/screen/files/content";
import { flawOf, PROOF_LIMITS } from "../../lib/screen/files/intake";
import { createUploads } from "../../lib/screen/files/uploads";
import { isFailed } from "../../lib/screen/outcome";

const LIST_FAILED = "Не удалось проверить чеки";

export type Session = ReturnType<typeof createSession>;

export function endpointOf({ kind, city, date }: ReceiptTarget): { path: string; params: Record<string, string> } {
  return kind === "shipment"
    ? { path: "/api/shipment-receipt", params: { city, date } }
    : { path: "/api/regional-salary-receipt", params: { city, date, kind } };
}

export function createSession({ state }: Pick<Host, "state">, first: ReceiptsRequest, repaint: () => void) {
  const { path, params } = endpointOf(first);
  const key = uploadKey(first);
  const direct = { state, transport: server };
  const attach = createCommand(direct, { failure: "Не удалось загрузить чек", limitMs: UPLOAD_LIMIT_MS });
  const detach = createCommand(direct, { failure: "Не удалось удалить чек", keyField: false });
  const view: { request: ReceiptsRequest; listed?: ReceiptCollection; running: number; error: string } = {
    request: first,
    running: 0,
    error: "",
  };
  let work = Promise.resolve();

  function changed(): void {
    repaint();
    view.request.onChange();
  }

  const uploads = createUploads({
    changed,
    async send(file, clientKey) {
      const flaw = flawOf(file, PROOF_LIMITS);
      if (flaw) throw new Error(flaw);
      const body = { ...params, name: file.name, type: file.type, dataBase64: await readBase64(file) };
      return attach.send({ path, key: clientKey, body });
    },
  });
  const hasUnsentFiles = () => uploads.waiting.some(({ file }) => !flawOf(file, PROOF_LIMITS));

  async function list(): Promise<void> {
    const reply = accepted(await readJson(server, path, params), LIST_FAILED);
    if (!Array.isArray(reply.items)) throw new Error("Сервер не подтвердил список чеков. Обнови данные.");
    view.listed = parseCollection(reply);
    view.request.onListed(view.listed);
  }

  /** One after another, and each ends with a fresh list: only the server knows what an unanswered request did. */
  function run(change?: () => Promise<void>): Promise<void> {
    const keepError = (error: unknown) => {
      view.error ||= errorMessage(error, LIST_FAILED);
    };
    view.running++;
    view.error = "";
    changed();
    work = work.then(async () => {
      await change?.().catch(keepError);
      await list().catch(keepError);
      view.running--;
      changed();
    });
    return work;
  }

  function markUnsentFiles(): void {
    if (hasUnsentFiles()) state.receiptUploadByKey[key] = "error";
    else delete state.receiptUploadByKey[key];
  }

  function send(files: readonly File[] = []): Promise<void> {
    uploads.add(files);
    return run(async () => {
      state.receiptUploadByKey[key] = "uploading";
      await uploads.send();
      markUnsentFiles();
    });
  }

  return {
    view,
    uploads,
    hasUnsentFiles,
    send,
    refresh: () => run(),
    drop(clientKey: string): void {
      uploads.drop(clientKey);
      if (!uploads.progress) markUnsentFiles();
      changed();
    },
    remove: (fileId: string) =>
      run(async () => {
        const outcome = await detach.send({ path, method: "DELETE", body: { ...params, fileId } });
        if (isFailed(outcome)) throw new Error(outcome.message);
      }),
  };
}
