// What a person has said in a stored command, without what the offline engine has put around it.
import type { OutboxEntry, WriteBody } from "../../contracts/outbox";
import { asRecords } from "../parse";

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

export function ownFields(body: WriteBody): Record<string, unknown> {
  return Object.fromEntries(Object.entries(body).filter(([name]) => !ENVELOPE.includes(name)));
}

export const photosOf = ({ body }: Pick<OutboxEntry, "body">): Blob[] =>
  asRecords(body.storedPhotos).flatMap(({ file }) => (file instanceof Blob ? file : []));
