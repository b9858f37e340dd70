/*
 * Gives tests one person and a builder of messages with their lists and flags filled in, so that
 * each test names only what matters to it.
 */
import type { ChatActor, ChatMessage } from "../../../contracts/chat";

export const ANNA: ChatActor = { id: "e:7", name: "Анна Ветрова" };

/** A message of room "r" by Anna. */
export function message(id: number, changes: Partial<ChatMessage> = {}): ChatMessage {
  // The changes come last and win, but `body` and `_offlineCurrent` still follow the `id`
  // argument.
  return {
    id,
    roomId: "r",
    actorId: ANNA.id,
    author: ANNA,
    body: `Текст ${id}`,
    createdAt: "2026-07-16T12:00:00Z",
    revision: 1,
    eventId: id,
    attachments: [],
    reactions: [],
    mentions: [],
    mentionedMe: false,
    cards: [],
    poll: null,
    reply: null,
    pinned: false,
    replyCount: 0,
    readBy: [],
    readByCount: 0,
    canEdit: false,
    canDelete: false,
    _offlineCurrent: { id, textRevision: 1, deleted: false },
    ...changes,
  };
}
