/**
 * A refused command holds back every later one about its entity, and when the outbox removes it, those go with it.
 * This removes it and queues the others anew.
 *
 *   await giveWay(write.entry, { repeat: (entry) => command.send(writeAgain(entry)) });
 */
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

/** As it was written, with its files, and under its own key: it has never been sent. */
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
  /** Before anything leaves the outbox: what it says may have to be kept elsewhere. */
  keep?(chain: readonly [OutboxEntry, ...OutboxEntry[]]): unknown;
  /** One that had to leave with the refused command. */
  repeat(entry: OutboxEntry): unknown;
}

/** False when it had moved on: sent again by the person, or taken by another tab. */
export async function giveWay(refused: OutboxEntry, { keep, repeat }: Successors): Promise<boolean> {
  const outbox = globalThis.TarkelPWA;
  const areaOf = ({ body }: OutboxEntry) => operationDomain(body.offlineOperation);
  const behind = ((await outbox?.queuedEntries()) ?? []).filter(
    (entry) =>
      entry.status === "pending" &&
      entry.body.entityKey === refused.body.entityKey &&
      areaOf(entry) === areaOf(refused),
  );
  await keep?.([refused, ...behind]);
  if (!(await outbox?.discardRejected(refused))) return false;
  const left = new Set((await outbox?.queuedEntries())?.map(({ id }) => id));
  for (const entry of behind) if (!left.has(entry.id)) await repeat(entry);
  return true;
}
