// What is typed for a room without a network, until it is in the queue.
import type { ColdChatCatalog } from "../../../contracts/saved-reads";
import { readDurable, writeDurable } from "../../../lib/durable-storage";
import { asRecord, asText, parseJson } from "../../../lib/parse";
import { MOST } from "../writing/entries";

interface ColdDraft {
  body: string;
  /** Under which the text is queued; empty until it first is. A changed text gets another one. */
  clientKey: string;
}

export const DRAFT_PREFIX = "tarkel:team-chat:cold-draft:v1:";

const keyOf = ({ scope }: ColdChatCatalog, roomId: string) =>
  `${DRAFT_PREFIX}${encodeURIComponent(scope)}:${encodeURIComponent(roomId)}`;

/** Answers whether the device took it. */
export function saveDraft(catalogue: ColdChatCatalog, roomId: string, { body, clientKey }: ColdDraft): boolean {
  const { scope, actorId } = catalogue;
  const record = { schema: 1, scope, actorId, roomId, body, clientKey };
  return writeDurable(keyOf(catalogue, roomId), body ? JSON.stringify(record) : null).stored;
}

export function readDraft(catalogue: ColdChatCatalog, roomId: string): ColdDraft {
  const record = asRecord(parseJson(readDurable(keyOf(catalogue, roomId))));
  const isOwn = record.scope === catalogue.scope && record.actorId === catalogue.actorId && record.roomId === roomId;
  const body = isOwn ? asText(record.body).slice(0, MOST.text) : "";
  const clientKey = asText(record.clientKey);
  return { body, clientKey: body && /^[A-Za-z\d-]{16,100}$/.test(clientKey) ? clientKey : "" };
}
