// Messages and rooms with a place for everything that the views walk through, whatever the server leaves out.
import type { ChatActor, ChatAttachment, ChatMessage, ChatReply, ChatRoom } from "../../../contracts/chat";
import { asNumber, asRecord, asRecords, asText } from "../../../lib/parse";

const recordsIn = <Item extends object>(list: readonly Item[] | undefined) => asRecords(list) as unknown as Item[];

function filesIn(list: readonly ChatAttachment[]): ChatAttachment[] {
  return recordsIn(list).map((file) => ({ ...file, name: asText(file.name), mime: asText(file.mime) }));
}

function writerOf(author: ChatActor | undefined, id = ""): ChatActor {
  return { id, ...author, name: author?.name || "Участник" };
}

function quoteOf(reply: ChatReply): ChatReply {
  return { ...reply, author: writerOf(reply.author), attachments: filesIn(reply.attachments) };
}

/** Changes the record that it is given. */
export function completeMessage(message: ChatMessage): ChatMessage {
  const { actorId, author, body, poll, reply, forwardedFrom } = message;
  const readBy = recordsIn(message.readBy);
  return Object.assign(message, {
    author: writerOf(author, actorId),
    body: asText(body),
    attachments: filesIn(message.attachments),
    reactions: recordsIn(message.reactions).map((reaction) => ({ ...reaction, names: reaction.names ?? [] })),
    mentions: recordsIn(message.mentions),
    cards: recordsIn(message.cards).map((card) => ({ ...card, available: card.available !== false })),
    poll: poll ? { ...poll, options: recordsIn(poll.options) } : null,
    reply: reply ? quoteOf(reply) : null,
    ...(forwardedFrom && { forwardedFrom: { ...forwardedFrom, author: writerOf(forwardedFrom.author) } }),
    readBy,
    readByCount: asNumber(message.readByCount, readBy.length),
  });
}

/** By the first of the names that the server uses. */
function numberOf(room: ChatRoom, ...names: string[]): number {
  const fields = asRecord(room);
  return asNumber(names.map((name) => fields[name]).find((value) => value !== undefined && value !== null));
}

/** Where the number of members is not told, it is that of those who are listed; 0 is an unknown one. */
export function completeRoom(room: ChatRoom): ChatRoom {
  const members = recordsIn(room.members);
  return {
    ...room,
    title: asText(room.title),
    revision: asNumber(room.revision),
    members,
    memberCount: asNumber(room.memberCount, members.length),
    canWrite: room.canWrite !== false,
    lastMessage: room.lastMessage ? completeMessage(room.lastMessage) : null,
    unreadCount: numberOf(room, "unreadCount", "unread_count", "unread", "unreadMessages"),
    firstUnreadId: numberOf(room, "firstUnreadId", "first_unread_id", "firstUnreadMessageId"),
    // Otherwise the one of an earlier reply would stay.
    unreadThreadId: room.unreadThreadId,
  };
}
