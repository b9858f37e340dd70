// For screens that decide themselves what becomes of the writes behind a refused one. All others take it out with
// `discardRejected`, and the rest goes out.
import type { OutboxEntry, WriteBody } from "../../contracts/outbox";
import { operationDomain } from "../domain/offline-catalogue";
import { asRecord, asRecords, asText } from "../parse";
import type { Write } from "./command";

/** What the engine itself puts around a command's fields. */
const ENVELOPE = [
  "offlineProtocol",
  "offlineOperation",
  "expectedActor",
  "expectedCity",
  "expectedCurrent",
  "entityKey",
  "previousClientKey",
  "clientKey",
  "photos",
  "photoProofs",
  "storedPhotos",
  "data",
  "fileProof",
  "storedFile",
];

/** A stored command's fields as they were sent from the form. */
export function ownFields(body: WriteBody): Record<string, unknown> {
  return Object.fromEntries(Object.entries(body).filter(([name]) => !ENVELOPE.includes(name)));
}

export const photosOf = ({ body }: Pick<OutboxEntry, "body">): Blob[] =>
  asRecords(body.storedPhotos).flatMap(({ file }) => (file instanceof Blob ? file : []));

/** The same write again, with its files. It keeps its key, for it was never sent. */
export function writeAgain({ path, body, meta }: OutboxEntry): Write {
  const { file } = asRecord(body.storedFile);
  return {
    path,
    method: meta.method as Write["method"],
    body: {
      ...ownFields(body),
      ...(body.storedPhotos !== undefined && { photos: photosOf({ body }) }),
      ...(file instanceof Blob && { data: file }),
    },
    key: asText(body.clientKey),
    offline: {
      operation: asText(body.offlineOperation),
      city: asText(body.expectedCity),
      current: body.expectedCurrent,
      entityKey: asText(body.entityKey),
      readPath: meta.readPath,
      title: meta.title,
    },
  };
}

interface Successors {
  /** Called before anything is removed, to keep what was typed elsewhere. */
  keep?(chain: readonly [OutboxEntry, ...OutboxEntry[]]): unknown;
  /** Called for each write that was removed with the refused one. */
  repeat(entry: OutboxEntry): unknown;
}

/** False if the command is not refused any more: the person has sent it again, or another tab has removed it. */
export async function giveWay(refused: OutboxEntry, { keep, repeat }: Successors): Promise<boolean> {
  const outbox = globalThis.TarkelPWA;
  const areaOf = ({ body }: OutboxEntry) => operationDomain(body.offlineOperation);
  const entries = (await outbox?.queuedEntries()) ?? [];
  const behind = (outbox?.chainedTo(refused, entries) ?? []).filter(
    (entry) =>
      entry.status === "pending" &&
      entry.body.entityKey === refused.body.entityKey &&
      areaOf(entry) === areaOf(refused),
  );
  await keep?.([refused, ...behind]);
  if (!(await outbox?.discardWithFollowers(refused))) return false;
  const left = new Set((await outbox?.queuedEntries())?.map(({ id }) => id));
  for (const entry of behind) if (!left.has(entry.id)) await repeat(entry);
  return true;
}
