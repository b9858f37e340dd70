import type { ChatMessage } from "../../../contracts/chat";
import { isRecord } from "../../../lib/parse";
import { completeMessage } from "./records";

type MessageKey = `${string}:${number}`;

function keyOf({ roomId, id }: Pick<ChatMessage, "roomId" | "id">): MessageKey {
  return `${roomId}:${id}`;
}

/** The newer of two copies; of two equal ones the incoming. */
export function currentMessage(held: ChatMessage | undefined, incoming: ChatMessage): ChatMessage {
  return held && held.revision > incoming.revision ? held : incoming;
}

/** One that is only a poll or a card may come without a text and without files. */
function isMessage(value: object): value is ChatMessage {
  const { roomId, revision, id }: Partial<ChatMessage> = value;
  const isSaid = "body" in value || "attachments" in value || "author" in value;
  return Boolean(roomId && revision && Number(id) > 0 && isSaid);
}

function emptied(message: ChatMessage): ChatMessage {
  const nothing = { attachments: [], reactions: [], cards: [], mentions: [], poll: null, reply: null };
  return { ...message, ...nothing, body: "", canEdit: false, canDelete: false };
}

export interface Deletions {
  /** The same value, in which every message that was ever seen deleted is empty, also where others quote it. */
  clean<Value>(value: Value): Value;
  isDeleted(message: Pick<ChatMessage, "roomId" | "id">): boolean;
}

/**
 * What was once seen deleted stays deleted: a slow answer or a saved page may still carry its old text. `clean`
 * changes the records that it is given, which are always a reply's own.
 */
export function createDeletions(): Deletions {
  const deleted = new Map<MessageKey, ChatMessage>();

  function cleanMessage(message: ChatMessage): ChatMessage {
    if (message.deletedAt) deleted.set(keyOf(message), currentMessage(deleted.get(keyOf(message)), emptied(message)));
    const current = deleted.get(keyOf(message)) ?? message;
    const quoted = current.reply && deleted.get(keyOf({ roomId: current.roomId, id: current.reply.id }));
    if (current.reply && quoted) {
      current.reply = { ...current.reply, body: "", attachments: [], deletedAt: quoted.deletedAt };
    }
    return current;
  }

  function clean<Value>(value: Value): Value;
  function clean(value: unknown): unknown {
    if (Array.isArray(value)) return value.map((item) => clean(item));
    if (!isRecord(value)) return value;
    const record = isMessage(value) ? cleanMessage(completeMessage(value)) : value;
    for (const [name, member] of Object.entries(record)) {
      if (typeof member === "object" && member) Reflect.set(record, name, clean(member));
    }
    return record;
  }

  return { clean, isDeleted: (message) => deleted.has(keyOf(message)) };
}
