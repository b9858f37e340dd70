// Rooms and messages as one reader sees them.
import type {
  ChatAcknowledgement,
  ChatActor,
  ChatAttachment,
  ChatEvent,
  ChatMessage,
  ChatPoll,
  ChatReaction,
  ChatReply,
  ChatRoom,
} from "../../contracts/chat";
import { stickerFromBody } from "../../lib/domain/chat-stickers";
import { sumOf } from "../../lib/domain/money";
import { isAdministrator } from "../ground/rights";
import { timestamp } from "../ground/world";
import { cardFor } from "./cards";
import { chatOf } from "./chat";
import { actorView, hasRoom, membersOf, type Reader } from "./people";
import { answersTo, type ChatFile, type StoredEvent, type StoredMessage, type StoredRoom } from "./records";

const READERS_SHOWN = 20;

export function personView({ people }: Reader, id: string, name = ""): ChatActor {
  const person = people.get(id);
  return person ? actorView(person) : { id, name };
}

export function fileView(room: StoredRoom, { id, name, type, content, width, height, duration }: ChatFile) {
  // Room ids can hold a colon, as in `team:` and a city's code, so the id is encoded for the path.
  const url = `/api/team-chat/rooms/${encodeURIComponent(room.id)}/attachments/${id}`;
  const view: ChatAttachment = { id, name, mime: type, size: content.length, url };
  // A missing or zero measure spreads as nothing, so the field is absent. Width and height come
  // only together.
  return { ...view, ...(width && height && { width, height }), ...(duration && { duration }) };
}

/**
 * An id of 0 stands for no reply. A deleted message is still returned, with `deletedAt`, so the
 * quote keeps its place.
 */
export function replyView(reader: Reader, room: StoredRoom, id: number): ChatReply | null {
  const message = id ? room.messages.find((known) => known.id === id) : undefined;
  if (!message) return null;
  return {
    id,
    ...(message.threadRootId && { threadRootId: message.threadRootId }),
    author: personView(reader, message.actorId, message.authorName),
    body: message.body,
    attachments: message.files.map((file) => fileView(room, file)),
    ...(message.deletedAt && { deletedAt: timestamp(message.deletedAt) }),
  };
}

function reactionViews(reader: Reader, { reactions }: StoredMessage): ChatReaction[] {
  return [...reactions].map(([emoji, people]) => ({
    emoji,
    count: people.size,
    mine: people.has(reader.me.id),
    names: [...people].map((id) => personView(reader, id).name),
  }));
}

function pollView({ me }: Reader, { poll }: StoredMessage): ChatPoll | null {
  if (!poll) return null;
  // The map holds one option id per person, so a second vote by the same person replaces the
  // first, and the total is the number of voters.
  const votes = [...poll.votes.values()];
  const options = poll.options.map((option) => ({
    ...option,
    votes: votes.filter((id) => id === option.id).length,
    mine: poll.votes.get(me.id) === option.id,
  }));
  return { question: poll.question, options, votes: votes.length };
}

function acknowledgementView(
  reader: Reader,
  room: StoredRoom,
  message: StoredMessage,
): ChatAcknowledgement | undefined {
  const { acknowledgedBy, actorId } = message;
  // An empty set still means that confirmation was asked for; only a missing one means that it was
  // not.
  if (!acknowledgedBy) return undefined;
  const asked = membersOf(reader.people, room).filter(({ id }) => id !== actorId);
  const mine = acknowledgedBy.has(reader.me.id);
  // `required` compares by identity, so `reader.me` must be the very object that `membersOf`
  // returns. `total` takes the larger number because someone may confirm and then leave: with
  // three confirmations and two members still asked, it shows 3 of 3.
  return {
    required: !mine && asked.includes(reader.me),
    mine,
    count: acknowledgedBy.size,
    total: Math.max(asked.length, acknowledgedBy.size),
  };
}

export function mayDelete({ me }: Reader, room: StoredRoom, { actorId, deletedAt }: StoredMessage): boolean {
  if (deletedAt || me.role === "observer") return false;
  // In a group its first member moderates, in the other shared rooms an administrator, and in a
  // direct chat nobody, so there people delete only what they wrote.
  const moderates = room.kind === "group" ? room.memberIds[0] === me.id : room.kind !== "dm" && isModerator(me);
  return actorId === me.id || moderates;
}

function isModerator({ account }: Reader["me"]): boolean {
  return Boolean(account && isAdministrator(account));
}

/**
 * Stricter than deleting: no moderator may edit. Polls, forwarded messages and stickers stay as
 * they are even for their author.
 */
export function mayEdit({ me }: Reader, { actorId, body, deletedAt, poll, forwarded }: StoredMessage): boolean {
  return actorId === me.id && me.role !== "observer" && !deletedAt && !poll && !forwarded && !stickerFromBody(body);
}

export function baselineOf({ id, textRevision, deletedAt }: StoredMessage): ChatMessage["_offlineCurrent"] {
  return { id, textRevision, deleted: Boolean(deletedAt) };
}

/**
 * The view depends on the reader: `mentionedMe`, `canEdit`, `canDelete` and the order of readers
 * can differ from one person to the next, and `clientKey` goes only to the author. A view built
 * for one reader must not be reused for another.
 */
export function messageView(reader: Reader, room: StoredRoom, message: StoredMessage): ChatMessage {
  const { me } = reader;
  const { id, threadRootId, actorId, forwarded, writtenAt, editedAt, deletedAt, clientKey, readers } = message;
  const acknowledgement = acknowledgementView(reader, room, message);
  // Puts the reader first and leaves the others in order, as the sort is stable. With 35 readers
  // only 20 are named, and the reader, if one of the 35, is still among them; `readByCount` says
  // 35.
  const readBy = [...readers.keys()].sort((a, b) => Number(b === me.id) - Number(a === me.id));
  return {
    id,
    roomId: room.id,
    ...(threadRootId && { threadRootId }),
    actorId,
    author: personView(reader, actorId, message.authorName),
    body: message.body,
    createdAt: timestamp(message.createdAt),
    ...(writtenAt && { writtenAt: timestamp(writtenAt) }),
    ...(editedAt && { editedAt: timestamp(editedAt) }),
    ...(deletedAt && { deletedAt: timestamp(deletedAt) }),
    revision: message.revision,
    eventId: message.eventId,
    ...(clientKey && actorId === me.id && { clientKey }),
    attachments: message.files.map((file) => fileView(room, file)),
    reactions: reactionViews(reader, message),
    mentions: message.mentions.map((mentioned) => personView(reader, mentioned)),
    mentionedMe: message.mentions.includes(me.id),
    cards: message.cards.map((ref) => cardFor(reader, ref)),
    poll: pollView(reader, message),
    reply: replyView(reader, room, message.replyToId),
    ...(forwarded && {
      forwardedFrom: {
        author: personView(reader, forwarded.actorId, forwarded.authorName),
        createdAt: timestamp(forwarded.createdAt),
      },
    }),
    ...(acknowledgement && { acknowledgement }),
    pinned: Boolean(message.pinnedAt),
    replyCount: answersTo(room, id).filter((answer) => !answer.deletedAt).length,
    readBy: readBy.slice(0, READERS_SHOWN).map((reading) => ({ id: reading, name: personView(reader, reading).name })),
    readByCount: readers.size,
    canEdit: mayEdit(reader, message),
    canDelete: mayDelete(reader, room, message),
    _offlineCurrent: baselineOf(message),
  };
}

/**
 * Until the reader has a mark in the room, the room's own starting mark counts.
 */
function markOf({ me }: Reader, room: StoredRoom): number {
  return room.marks.get(me.id) ?? room.firstMark;
}

/** Looks from the newest back, and stops at the read mark. */
export function unreadIn(reader: Reader, room: StoredRoom): StoredMessage[] {
  if (reader.me.role === "observer") return [];
  const mark = markOf(reader, room);
  const unread: StoredMessage[] = [];
  // Relies on ids growing along the list: the first message at or below the mark ends the search.
  // Thread answers are passed over here and counted by `unreadAnswers`.
  for (let place = room.messages.length - 1; place >= 0; place--) {
    const message = room.messages[place];
    if (!message || message.id <= mark) break;
    // `unshift` turns the backward walk into oldest first, which `firstUnreadId` relies on.
    if (!message.threadRootId && !message.deletedAt && message.actorId !== reader.me.id) unread.unshift(message);
  }
  return unread;
}

/**
 * Answers that wait for the reader: under a message of their own, in a discussion in which they have written, or naming them.
 * Whoever has read one has seen those before it.
 */
export function unreadAnswers({ me }: Reader, { messages, firstMark }: StoredRoom): StoredMessage[] {
  if (me.role === "observer") return [];
  const own = new Set<number>();
  const seen = new Map<number, number>();
  // The walk goes up the list, so the last `set` leaves the latest id seen. If root 10 has the
  // answers 12, 15 and 18, and the reader has read 15, `seen` holds 15 for 10 and only 18 can
  // wait, even if 12 was not marked as read.
  for (const { id, threadRootId, actorId, readers } of messages) {
    const rootId = threadRootId || id;
    if (actorId === me.id) own.add(rootId);
    if (actorId === me.id || readers.has(me.id)) seen.set(rootId, id);
  }
  return messages.filter(
    ({ id, threadRootId, deletedAt, mentions }) =>
      threadRootId > 0 &&
      !deletedAt &&
      id > Math.max(firstMark, seen.get(threadRootId) ?? 0) &&
      (own.has(threadRootId) || mentions.includes(me.id)),
  );
}

function titleOf({ kind, title, city }: StoredRoom): string {
  if (kind === "staff") return "Руководители";
  if (!city) return title;
  return kind === "team" ? `${city.title} · команда` : `${city.title} · руководители`;
}

export function roomView(reader: Reader, room: StoredRoom, withMembers: boolean): ChatRoom {
  const { me, people } = reader;
  const members = membersOf(people, room);
  const peer = room.kind === "dm" ? members.find(({ id }) => id !== me.id) : undefined;
  const unread = unreadIn(reader, room);
  const answers = unreadAnswers(reader, room);
  // Answers in threads do not become the room's last message, but a deleted message can.
  const last = room.messages.findLast(({ threadRootId }) => !threadRootId);
  // The two unread lists do not overlap, one taking messages outside threads and the other
  // answers, so their sum counts nothing twice. `textChanges` adds up the edits: text revisions 1,
  // 1 and 3 give 2.
  return {
    id: room.id,
    title: peer?.name ?? titleOf(room),
    kind: room.kind,
    system: !room.memberIds.length,
    city: room.city?.code ?? "",
    revision: room.revision,
    members: withMembers ? members.map(actorView) : [],
    memberCount: members.length,
    ...(peer && { peer: actorView(peer) }),
    canWrite: me.role !== "observer",
    lastEventId: room.lastEventId,
    textChanges: sumOf(room.messages, ({ textRevision }) => textRevision - 1),
    lastMessage: last ? messageView(reader, room, last) : null,
    unreadCount: unread.length + answers.length,
    firstUnreadId: unread[0]?.id ?? 0,
    ...(answers[0] && { unreadThreadId: answers[0].threadRootId }),
  };
}

export function roomsOf({ world, me }: Reader): StoredRoom[] {
  return [...chatOf(world).rooms.values()].filter((room) => hasRoom(me, room));
}

export function eventView(reader: Reader, event: StoredEvent): ChatEvent {
  const { id, room, kind, actorId, message, isCreation, messageIds, dueAt } = event;
  // The message is shown as it is now, not as it was at the event. One deleted in the meantime is
  // therefore not eligible for a notification, and neither is an edit, since only creation
  // qualifies.
  const eligible = isCreation === true && !message?.deletedAt;
  return {
    id,
    roomId: room.id,
    kind,
    actorId,
    ...(message && { message: { ...messageView(reader, room, message), notification: { eligible } } }),
    payload: messageIds ? { messageIds } : {},
    ...(dueAt && { dueAt: timestamp(dueAt) }),
  };
}
