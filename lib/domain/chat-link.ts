/** The address that opens one message of the team chat. A task made from a message keeps it as its source. */

export interface ChatMessageAddress {
  roomId: string;
  messageId: number;
}

const ROOM = /^[\w:-]{1,160}$/;
const MESSAGE = /^[1-9]\d*$/;
/** Whom a push can be meant for. */
export const PUSH_ACTOR = /^[et]:[\w-]{1,128}$/;

export const CHAT_LINK_KEYS = ["chatRoom", "chatMessage", "chatPushActor"] as const;

/** Nothing for ids that no message can have. */
export function parseChatAddress(query: URLSearchParams): ChatMessageAddress | undefined {
  const [roomId, messageId] = [query.get("chatRoom") ?? "", query.get("chatMessage") ?? ""];
  if (!ROOM.test(roomId) || !MESSAGE.test(messageId) || !Number.isSafeInteger(Number(messageId))) return undefined;
  return { roomId, messageId: Number(messageId) };
}

/** Nothing when the link says it wrongly or twice, an empty text when it names nobody. */
export function pushActorOf(query: URLSearchParams): string | undefined {
  const [actor = "", ...others] = query.getAll("chatPushActor");
  if (!query.has("chatPushActor")) return "";
  return !others.length && PUSH_ACTOR.test(actor) ? actor : undefined;
}

/** Throws, with a text for the person, for ids that no message can have. */
export function chatMessageLink(roomId: string, messageId: number): string {
  const query = new URLSearchParams({ chatRoom: roomId, chatMessage: String(messageId) });
  if (!parseChatAddress(query)) throw new Error("Не удалось определить исходное сообщение");
  return `${location.origin}/?${query}#chats`;
}
