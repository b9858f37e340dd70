import type { OutboxEntry, OutboxKind, WriteBody } from "../../../contracts/outbox";
import { type Answer, readJsonSafe, UPLOAD_LIMIT_MS, uploadTimeMs } from "../../../lib/net/api";
import { manualReviewError } from "../../../lib/net/manual-review";
import { asText } from "../../../lib/parse";
import { readDataUrl } from "../../../lib/screen/files/content";
import { presentHooks } from "./owners";
import { OFFLINE } from "./state";

const DAMAGED = "Файл в очереди повреждён";
const USUAL_LIMIT_MS = 20_000;
const LIMITS_MS: Partial<Record<OutboxKind, number>> = {
  "expense-receipt": 60_000,
  "expense-file": 60_000,
  "gallery-photo": 60_000,
  "task-file": 300_000,
  "task-create-files": 300_000,
  "document-upload": 900_000,
};

function usualLimitMs({ body, meta: { kind } }: OutboxEntry): number {
  if (kind !== "operation-command") return (kind && LIMITS_MS[kind]) ?? USUAL_LIMIT_MS;
  if (body.proof || body.file) return UPLOAD_LIMIT_MS;
  return body.storedFile || (Array.isArray(body.storedPhotos) && body.storedPhotos.length) ? 120_000 : USUAL_LIMIT_MS;
}

export function sendLimitMs(entry: OutboxEntry): number {
  const { file } = entry.body;
  return Math.max(usualLimitMs(entry), file instanceof Blob ? uploadTimeMs(file.size) : 0);
}

function methodOf({ body, meta }: OutboxEntry): string {
  if (meta.kind === "hiring-edit") return meta.entity === "interview" ? "PATCH" : "POST";
  if (meta.kind === "task-command") return body.action === "edit" ? "PATCH" : "POST";
  return ((meta.kind === "operation-command" || meta.kind === "hiring-command") && meta.method) || "POST";
}

export function blobToDataUrl(file: Blob): Promise<string> {
  return readDataUrl(file).catch(() => Promise.reject(manualReviewError("Не удалось прочитать файл из очереди")));
}

async function requestBody(entry: OutboxEntry): Promise<WriteBody> {
  const { id, body, meta } = entry;
  if (meta.kind === "gallery-photo") {
    const { file, filename, sha256, bytes, ...fields } = body;
    if (!(file instanceof Blob) || file.size !== bytes) throw manualReviewError(DAMAGED);
    return { ...fields, photos: [{ filename, sha256, bytes, dataUrl: await blobToDataUrl(file) }] };
  }
  if (meta.kind === "expense-file") {
    const { file } = body;
    if (!(file instanceof Blob)) throw manualReviewError(DAMAGED);
    return {
      name: asText(body.name) || (file instanceof File && file.name) || "чек",
      type: asText(body.type) || file.type || "application/octet-stream",
      dataBase64: await blobToDataUrl(file),
      clientKey: body.clientKey || body.client_key || id,
    };
  }
  return presentHooks(meta.kind).wireBody?.(entry) ?? body;
}

async function request(entry: OutboxEntry, mayLeave: () => boolean, signal: AbortSignal): Promise<Answer> {
  const body = JSON.stringify(await requestBody(entry));
  if (signal.aborted || !mayLeave()) throw new Error("Аккаунт изменился");
  // Both times are this device's, so that the server need not trust its clock.
  const waited = String(Math.max(0, Date.now() - (entry.changedAt ?? entry.createdAt)));
  const protocol = entry.meta.kind === "operation-command" && {
    "X-Tarkel-Offline-Protocol": "3",
    "X-Tarkel-Waited-Ms": waited,
  };
  const headers = { "Content-Type": "application/json", ...protocol };
  const response = await fetch(entry.path, { method: methodOf(entry), headers, body, signal });
  return { response, reply: response.status === 401 ? {} : await readJsonSafe(response) };
}

/** One request within its kind's time, which also covers reading its files. A pause aborts it. */
export async function sendEntry(entry: OutboxEntry, mayLeave: () => boolean): Promise<Answer> {
  const controller = new AbortController();
  const unconfirmed = new DOMException("Ответ сервера не подтверждён — запись сохранена", "AbortError");
  const aborted = new Promise<never>((_, reject) =>
    controller.signal.addEventListener("abort", () => reject(unconfirmed)),
  );
  const timer = setTimeout(() => controller.abort(), sendLimitMs(entry));
  OFFLINE._writeController = controller;
  try {
    return await Promise.race([aborted, request(entry, mayLeave, controller.signal)]);
  } finally {
    clearTimeout(timer);
    OFFLINE._writeController = null;
  }
}
