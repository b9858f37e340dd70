/*
 * Lists the documents that the device knows, hands out the upload capabilities it has read, and
 * queues new uploads. allowsUpload judges a capability both when it is listed and when it is used.
 * An upload must match the actor, destination and employee of its capability, and is hashed before
 * it goes to the outbox.
 */
import type { DocumentCapability, QueuedWrite, SavedDocumentFile } from "../../../contracts/offline-resources";
import type { WriteBody } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { serverNow } from "../../../lib/net/server-clock";
import { asRecord, asRecords, asText, isRecord } from "../../../lib/parse";
import { canWrite, demand, guard, isPresentActor } from "../operations/host";
import { copyWithFiles } from "../outbox/bodies";
import { enqueue, waitingUpload } from "./acting";
import { fileHash, isDocumentId, must } from "./forms";
import { fileId, liveRows, readsToActOn, savedReads } from "./rows";

/** One record per document; the one saved last wins. */
export async function listDocuments(): Promise<Record<string, unknown>[]> {
  const [reads, files] = await Promise.all([savedReads("documents"), liveRows<SavedDocumentFile>(fileId())]);
  const records = [...reads, ...files]
    .sort((a, b) => b.savedAt - a.savedAt)
    .flatMap((row) => {
      // A saved file stands for one document through its manifest; a saved read holds a list under
      // one of four names.
      if ("manifest" in row) return [asRecord(row.manifest)];
      const { documents, files: listed, items, results } = row.value;
      return asRecords(documents ?? listed ?? items ?? results);
    });
  const byId = new Map<string, Record<string, unknown>>();
  // The rows are sorted with the newest first, so the first record of an id is kept and later ones
  // are passed over.
  for (const record of records) if (isDocumentId(record.id) && !byId.has(record.id)) byId.set(record.id, record);
  return [...byId.values()];
}

function allowsUpload(value: unknown): value is DocumentCapability {
  const { destination, offlineProtocol, uploadAllowed, actor } = asRecord(value);
  return isRecord(destination) && offlineProtocol === 1 && uploadAllowed === true && isPresentActor(actor);
}

export async function getDocumentCapabilities(): Promise<DocumentCapability[]> {
  return (await readsToActOn("documents")).map(({ value }): unknown => value).filter(allowsUpload);
}

export function isForCapability(
  body: WriteBody,
  { actor, destination, expectedEmployee }: DocumentCapability,
): boolean {
  // An absent employee counts as null on both sides, so undefined and null do not make a
  // difference.
  return isCanonicallyEqual(
    [body.expectedActor, body.destination, body.expectedEmployee ?? null],
    [actor, destination, expectedEmployee ?? null],
  );
}

export async function uploadDocument(
  file: Blob,
  payload: object,
  capability: DocumentCapability,
): Promise<QueuedWrite> {
  const holds = guard();
  const fields = copyWithFiles(payload);
  const isAllowed = canWrite() && allowsUpload(capability) && capability.expiresAt >= serverNow();
  // owner_id is compared on its own, because isForCapability looks only at expectedEmployee and
  // the two could disagree.
  const isItsPlace =
    isForCapability(fields, capability) && asText(fields.owner_id) === asText(capability.expectedEmployee?.id);
  must(
    isAllowed && isItsPlace && file.size > 0 && file.size <= capability.maxBytes,
    "Исходная папка, права или размер файла не подтверждены",
  );
  // Size and hash come after the spread, so the measured values replace any that the payload
  // brought along.
  const body = { ...fields, file, sizeBytes: file.size, contentSha256: await fileHash(file) };
  // The key is left out of the facts, so a second attempt under a new key can still find the same
  // upload waiting.
  const { clientKey, file: _, ...facts }: WriteBody = body;
  const waiting = await waitingUpload("document-upload", facts);
  // The guard was taken before the hashing and the search, and is asked here, before anything is
  // returned or queued.
  demand(holds);
  if (waiting) return waiting;
  return enqueue("/api/documents", body, { kind: "document-upload" });
}
