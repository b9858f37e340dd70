// Photos on their way into the outbox. They are kept on the device with their keys until the last of them is in it, so
// that a page that dies in between goes on where it stopped and attaches none twice.
import type { InventoryBaseline, RevisionPhotosReply } from "../../../../contracts/inventory";
import { photoMime } from "../../../../lib/domain/photo-mime";
import { newClientKey } from "../../../../lib/net/client-key";
import { onThisClock } from "../../../../lib/net/server-clock";
import { asNumber, asRecord } from "../../../../lib/parse";
import { MEGABYTE } from "../../../../lib/screen/files/intake";

export interface Target {
  city: string;
  month: string;
  /** Both null for the month's gallery. */
  auditId: number | null;
  lineId: number | null;
}

export interface UploadDraft extends Target {
  files: readonly File[];
  clientKeys: readonly string[];
  /** How many are in the outbox. */
  index: number;
  current: InventoryBaseline;
}

const MAX_BYTES = 20 * MEGABYTE;
const HEAD_BYTES = 40;

const keyOf = ({ city, month, auditId, lineId }: Target) =>
  ["inventory-audit-upload", city, month, auditId ?? "month", lineId ?? "all"].join("|");

const engine = () => globalThis.TarkelOfflineOperations;

export async function readUploadDraft(target: Target): Promise<UploadDraft | undefined> {
  const draft = asRecord(await engine()?.getDraft(keyOf(target)));
  const files = Array.isArray(draft.files) ? draft.files.filter((file) => file instanceof File) : [];
  return files.length > asNumber(draft.index) ? (draft as unknown as UploadDraft) : undefined;
}

export async function saveUploadDraft(draft: UploadDraft, expiresAt: number): Promise<void> {
  const isOver = draft.index >= draft.files.length;
  const kept = isOver ? { ...draft, files: [], clientKeys: [], completed: true } : draft;
  await engine()?.saveDraft(keyOf(draft), kept, onThisClock(expiresAt));
}

export function dropUploadDraft(target: Target, expiresAt: number): Promise<void> | undefined {
  return engine()?.saveDraft(keyOf(target), { files: [], discarded: true }, onThisClock(expiresAt));
}

/** Rejects the whole choice, with a text for the person, before any of it is kept. */
export async function newUploadDraft(
  files: readonly File[],
  target: Target,
  { uploadTargets, offlineCurrent }: RevisionPhotosReply,
): Promise<UploadDraft> {
  if (files.some(({ size }) => !size || size > MAX_BYTES))
    throw new Error("Каждая фотография должна быть не больше 20 МБ");
  const heads = await Promise.all(files.map((file) => file.slice(0, HEAD_BYTES).arrayBuffer()));
  if (heads.some((head) => !photoMime(new Uint8Array(head))))
    throw new Error("Поддерживаются PNG, JPEG, HEIC, WebP, AVIF и GIF");
  const { auditId, lineId } = target;
  if (!uploadTargets.some((each) => each.auditId === auditId && each.lineId === lineId))
    throw new Error("Исходная ревизия закрыта или месяц сменился. Нужна сверка");
  const clientKeys = files.map(() => `op:${newClientKey()}`);
  return { ...target, files, clientKeys, index: 0, current: offlineCurrent };
}
