// Everything that changes a message.
import type { ChatMessageReply, ChatSentReply } from "../../contracts/chat";
import { canonicalJson } from "../../lib/canonical-json";
import { parseTimestamp } from "../../lib/domain/dates";
import { principalOf } from "../../lib/domain/identity";
import { HOUR_MS } from "../../lib/durations";
import { asRecord, asText, isRecord } from "../../lib/parse";
import { sha256Of } from "../ground/bytes";
import type { RequestCall } from "../ground/call";
import { decimalOf, readText } from "../ground/fields";
import type { Body } from "../ground/http";
import { amendKeptReplies } from "../ground/idempotency";
import type { Entity } from "../ground/offline/operation";
import { profileOf } from "../ground/profile";
import { newId } from "../ground/records";
import { write } from "../ground/route";
import type { World } from "../ground/world";
import { isCardRef } from "./cards";
import { chatOf } from "./chat";
import {
  echo,
  type InRoom,
  inRoom,
  MOST_TEXT,
  messageIn,
  type OfMessage,
  ofMessage,
  readKey,
  readTexts,
} from "./fields";
import { hasChat, hasRoom, membersOf, type Reader, refuse } from "./people";
import { pushMessage } from "./push";
import { type ChatFile, newMessage, type StoredMessage, type StoredPoll, type StoredRoom, tell } from "./records";
import { baselineOf, mayDelete, mayEdit, messageView } from "./views";

const MOST_FILES = 10;
const MOST_MENTIONS = 20;
const MOST_CARDS = 5;
const MOST_OPTIONS = 10;
/** Whoever reads it that much later would take it for news. */
const LATE_MS = HOUR_MS;

/** What a new message is made of, whoever sends it: a person or the clock. */
interface Sending {
  /**
   * Together with the author it identifies a repeated sending; the fingerprint then tells a true
   * repeat from other content under the same key.
   */
  clientKey: string;
  fingerprint: string;
  body: string;
  mentionActorIds?: readonly string[];
  fields?: Partial<StoredMessage>;
}

/** Adds it to its room and tells the members. Somebody who has left meanwhile is no longer mentioned. */
export function addMessage({ reader, room }: InRoom, sending: Sending): StoredMessage {
  const chat = chatOf(reader.world);
  const { me, people, world } = reader;
  // Taken at the moment of adding, which matters for messages prepared earlier. The filter below
  // also drops a mention of the author.
  const members = new Set(membersOf(people, room).map(({ id }) => id));
  chat.lastMessageId += 1;
  // The extra fields are spread last and override what stands above them; that is how a poll's
  // question or a forwarded body replaces the plain text.
  const message = newMessage({
    id: chat.lastMessageId,
    actorId: me.id,
    authorName: me.name,
    createdAt: world.now(),
    clientKey: sending.clientKey,
    fingerprint: sending.fingerprint,
    body: sending.body,
    mentions: (sending.mentionActorIds ?? []).filter((id) => id !== me.id && members.has(id)),
    ...sending.fields,
  });
  for (const file of message.files) file.messageId = message.id;
  room.messages.push(message);
  tell(chat, { room, kind: "message", actorId: me.id, message, isCreation: true });
  const root = room.messages.find(({ id }) => id === message.threadRootId);
  // Its badge counts the answers.
  if (root) changed({ reader, room, message: root });
  pushMessage({ city: null, reader, room }, message);
  return message;
}

/**
 * Call it after the message has really changed. The revision rises with any such change,
 * textRevision only when the text is edited or wiped.
 */
function changed({ reader, room, message }: Omit<OfMessage, "city">): void {
  message.revision += 1;
  tell(chatOf(reader.world), { room, kind: "message", actorId: reader.me.id, message });
}

function readBody(value: unknown): string {
  return readText(value, "Сообщение", MOST_TEXT).trim();
}

function readPoll(value: unknown): StoredPoll | undefined {
  if (!isRecord(value)) return undefined;
  const question = readText(value.question, "Вопрос", 300).trim();
  const texts = readTexts(value.options, "Варианты", MOST_OPTIONS).map((text) => text.trim());
  // Blanks and duplicates go before numbering and counting: "Да", " Да ", "" and "Нет" become
  // options 1 and 2, while "Да" twice leaves one and is refused.
  const options = [...new Set(texts.filter(Boolean))].map((text, place) => ({ id: place + 1, text }));
  if (!question || options.length < 2) throw refuse(400, "bad_request", "Нужны вопрос и хотя бы два варианта ответа");
  return { question, options, votes: new Map() };
}

function readFiles({ reader, room }: InRoom, body: Body): ChatFile[] {
  return readTexts(body.attachmentIds, "Вложения", MOST_FILES).map((id) => {
    // Accepts the sender's own uploads in this room. A file leaves uploads once it is sent, so it
    // cannot be attached a second time.
    const file = room.uploads.find((upload) => upload.id === id && upload.ownerId === reader.me.id);
    if (!file) throw refuse(409, "attachment_gone", "Вложение больше недоступно. Прикрепи файл заново");
    return file;
  });
}

function readCards(body: Body): string[] {
  const refs = readTexts(body.cardRefs, "Карточки", MOST_CARDS);
  // One bad reference refuses the whole list; an empty list passes.
  if (refs.every(isCardRef)) return refs;
  throw refuse(400, "bad_request", "Карточка не распознана");
}

/**
 * Returns 0 for a message outside any thread, the value that other code tests as "no root".
 */
function rootOf(room: StoredRoom, id: unknown): number {
  if (!id) return 0;
  const root = messageIn(room, id);
  if (root.threadRootId) throw refuse(400, "bad_request", "У ответа нет своего обсуждения");
  return root.id;
}

/** A copy, which stays when the original is deleted. */
function forwardedFields(world: World, reader: Reader, id: unknown): Partial<StoredMessage> {
  // Looks just through rooms the person has now, so a message from elsewhere gets the same refusal
  // as a missing one.
  const source = [...chatOf(world).rooms.values()]
    .filter((room) => hasRoom(reader.me, room))
    .flatMap(({ messages }) => messages)
    .find((message) => message.id === decimalOf(id));
  if (!source || source.deletedAt) throw refuse(409, "source_gone", "Исходное сообщение больше недоступно");
  const { actorId, authorName, createdAt, poll } = source;
  // Files become new objects with their own ids and the forwarder as owner, so addMessage can set
  // messageId without touching the source. A poll travels as its question, without options or
  // votes. An existing forwarded mark is passed on: if B forwards A's message and C forwards B's
  // copy, it still names A.
  return {
    body: poll ? poll.question : source.body,
    files: source.files.map((file) => ({ ...file, id: newId(world), ownerId: reader.me.id, clientKey: "" })),
    cards: [...source.cards],
    forwarded: source.forwarded ?? { actorId, authorName, createdAt },
  };
}

function sessionPrincipal({ world, account }: RequestCall): string {
  return principalOf(profileOf(world, account));
}

function sent(call: RequestCall, found: InRoom, message: StoredMessage): ChatSentReply & { ok: true } {
  return {
    ...echo(found),
    message: messageView(found.reader, found.room, message),
    offlineTextProtocol: 1,
    sessionPrincipal: sessionPrincipal(call),
  };
}

function send(call: RequestCall, found: InRoom): ChatSentReply & { ok: true } {
  const { world, body } = call;
  const { reader, room } = found;
  const expected = body.expectedSessionPrincipal;
  // The check is optional: a request without the field goes on.
  if (expected !== undefined && expected !== sessionPrincipal(call))
    throw refuse(409, "actor_changed", "Аккаунт изменился");

  const clientKey = readKey(body);
  // The sender check and the writing time stay out of the fingerprint, so a repeat that differs in
  // those alone still counts as the same message.
  const { expectedActorId: _sender, writtenAt: said, ...content } = body;
  const fingerprint = sha256Of(canonicalJson(content));
  // Repeats are settled before the content is read. The first sending has already taken its files
  // out of uploads, so reading them again would refuse a plain repeat with attachment_gone.
  const known = room.messages.findLast((one) => one.clientKey === clientKey && one.actorId === reader.me.id);
  if (known) {
    // Of a deleted message nothing is left to compare.
    if (known.deletedAt || known.fingerprint === fingerprint) return sent(call, found, known);
    throw refuse(409, "client_key_conflict", "Ключ сообщения уже занят другим текстом");
  }

  const poll = readPoll(body.poll);
  const files = readFiles(found, body);
  const cards = readCards(body);
  const mentionActorIds = readTexts(body.mentionActorIds, "Упоминания", MOST_MENTIONS);
  const text = readBody(body.body);
  const copied = body.forwardId ? forwardedFields(world, reader, body.forwardId) : {};
  // A missing or unreadable time counts as now, and then no writtenAt is stored.
  const writtenAt = parseTimestamp(asText(said))?.getTime() ?? world.now();
  // The writing time is kept only when more than an hour old: written at 10:00 and received at
  // 10:40 it is dropped, received at 11:30 it is stored. A poll without text takes its question as
  // the body. The empty acknowledgedBy set marks that confirmation is asked.
  const fields: Partial<StoredMessage> = {
    ...(writtenAt < world.now() - LATE_MS && { writtenAt }),
    files,
    cards,
    threadRootId: rootOf(room, body.threadRootId),
    replyToId: body.replyToId ? messageIn(room, body.replyToId).id : 0,
    ...(poll && { poll, body: text || poll.question }),
    ...(body.requireAcknowledgement === true && { acknowledgedBy: new Set<string>() }),
    ...copied,
  };
  // A mention alone is enough to send.
  const isEmpty = !text && !poll && !files.length && !cards.length && !mentionActorIds.length && !body.forwardId;
  if (isEmpty) throw refuse(400, "bad_request", "Сообщение пустое");

  // Stands after the last refusal in this method, so a rejected message leaves its files ready for
  // another try.
  room.uploads = room.uploads.filter((file) => !files.includes(file));
  return sent(call, found, addMessage(found, { clientKey, fingerprint, body: text, mentionActorIds, fields }));
}

/** Nothing of what it said may be left on the server, nor in the replies that wait for a repeated command. */
function wipe({ reader, room, message }: OfMessage): void {
  // The id, author and client key stay: the message keeps its place in the feed, and a late repeat
  // of the sending still finds it instead of creating it anew. With the fingerprint gone, send
  // accepts such a repeat by deletedAt.
  Object.assign(message, {
    body: "",
    fingerprint: "",
    files: [],
    mentions: [],
    cards: [],
    poll: undefined,
    forwarded: undefined,
    acknowledgedBy: undefined,
    reactions: new Map(),
    pinnedAt: undefined,
    deletedAt: reader.world.now(),
    textRevision: message.textRevision + 1,
  } satisfies Partial<StoredMessage>);
  // Runs after the fields are emptied, because messageView must render the wiped state into the
  // stored replies.
  amendKeptReplies(reader.world, (reply) => {
    if ("message" in reply && asRecord(reply.message).id === message.id && asRecord(reply.message).roomId === room.id)
      reply.message = messageView(reader, room, message);
  });
}

function answer(found: OfMessage): ChatMessageReply & { ok: true } {
  return { ...echo(found), message: messageView(found.reader, found.room, found.message) };
}

function demandAlive({ message }: OfMessage): void {
  if (message.deletedAt) throw refuse(409, "message_deleted", "Сообщение уже удалено");
}

/**
 * Shared by editing and deletion, so both offline commands address a message by the same key and
 * compare the same baseline.
 */
const messageEntity: Entity<OfMessage> = {
  entityKey: ({ message }) => `chat-message:${message.id}`,
  baseline: ({ message }) => baselineOf(message),
  conflictCode: "message_conflict",
};

/** Actions that set a value: a repeat changes nothing. */
function action(name: string, apply: (found: OfMessage, body: Body) => boolean) {
  return write(`POST /api/team-chat/messages/:id/${name}`, {
    who: hasChat,
    find: ofMessage,
    ignoresKey: true,
    // The deletion check comes first, so a wiped message cannot get a pin or reaction back.
    // Members are told only when apply returns true; a repeat still gets the current message as
    // its answer.
    apply({ body }, found) {
      demandAlive(found);
      if (apply(found, body)) changed(found);
      return answer(found);
    },
  });
}

/** Answers whether that changed anything. */
function put(people: Set<string>, id: string, isIn: boolean): boolean {
  const before = people.has(id);
  if (isIn) people.add(id);
  else people.delete(id);
  // Removing somebody who was not there gives false !== false, so no change is reported.
  return before !== isIn;
}

export const messageRoutes = [
  write("POST /api/team-chat/rooms/:room/messages", { who: hasChat, find: inRoom, ignoresKey: true, apply: send }),
  write("POST /api/team-chat/messages/:id/edit", {
    who: hasChat,
    find: ofMessage,
    ignoresKey: true,
    offline: { ...messageEntity, name: "chat.message.edit" },
    apply({ world, body }, found) {
      demandAlive(found);
      const { reader, message } = found;
      if (!mayEdit(reader, message)) throw refuse(409, "not_editable", "Это сообщение нельзя изменить");
      const text = readBody(body.body);
      // The text may be emptied only while files remain to show.
      if (!text && !message.files.length) throw refuse(400, "bad_request", "Сообщение пустое");
      // Saving the same text leaves editedAt and both revisions alone and sends no event.
      if (text !== message.body) {
        Object.assign(message, { body: text, editedAt: world.now(), textRevision: message.textRevision + 1 });
        changed(found);
      }
      return answer(found);
    },
  }),
  write("POST /api/team-chat/messages/:id/delete", {
    who: hasChat,
    find: ofMessage,
    ignoresKey: true,
    offline: { ...messageEntity, name: "chat.message.delete" },
    apply(_call, found) {
      const { reader, room, message } = found;
      // Answered before the rights check, so repeating a deletion succeeds without a second wipe.
      if (message.deletedAt) return answer(found);
      if (!mayDelete(reader, room, message)) throw refuse(409, "not_deletable", "Чужое сообщение удалить нельзя");
      wipe(found);
      changed(found);
      // A deleted answer changes the root's badge, so the root is announced too, as in addMessage.
      const root = room.messages.find(({ id }) => id === message.threadRootId);
      if (root) changed({ ...found, message: root });
      return answer(found);
    },
  }),
  action("pin", ({ reader, message }, { pinned }) => {
    // Pinning again keeps the first pin time, and with it the message's place in the pins list.
    if (Boolean(message.pinnedAt) === Boolean(pinned)) return false;
    message.pinnedAt = pinned ? reader.world.now() : undefined;
    return true;
  }),
  action("react", ({ reader, message }, body) => {
    const emoji = readText(body.emoji, "Реакция", 16).trim();
    if (!emoji) throw refuse(400, "bad_request", "Реакция не выбрана");
    const people = message.reactions.get(emoji) ?? new Set<string>();
    // A missing "on" counts as adding; just an explicit false takes the reaction back.
    const isChanged = put(people, reader.me.id, body.on !== false);
    // An emoji whose last person has gone is removed, so no empty set stays in the map.
    if (people.size) message.reactions.set(emoji, people);
    else message.reactions.delete(emoji);
    return isChanged;
  }),
  action("vote", ({ reader, message }, { optionId }) => {
    const option = message.poll?.options.find(({ id }) => id === decimalOf(optionId));
    if (!option) throw refuse(400, "bad_request", "Такого варианта в опросе нет");
    // Votes are keyed by person, so choosing another option replaces the earlier one.
    const isChanged = message.poll?.votes.get(reader.me.id) !== option.id;
    message.poll?.votes.set(reader.me.id, option.id);
    return isChanged;
  }),
  action("acknowledge", ({ reader, message }) => {
    if (!message.acknowledgedBy || message.actorId === reader.me.id)
      throw refuse(409, "not_asked", "Это сообщение не просит подтверждения");
    // Confirming implies having read, so a missing read time is filled in; an existing one is
    // kept.
    if (!message.readers.has(reader.me.id)) message.readers.set(reader.me.id, reader.world.now());
    return put(message.acknowledgedBy, reader.me.id, true);
  }),
  write("POST /api/team-chat/rooms/:room/read", {
    who: hasChat,
    find: inRoom,
    ignoresKey: true,
    apply({ world, body }, found) {
      const { reader, room } = found;
      const { me } = reader;
      // Takes at most the first 100 ids. Those not found in this room and the person's own
      // messages drop out in the next step.
      const ids = new Set((Array.isArray(body.messageIds) ? body.messageIds : []).slice(0, 100).map(decimalOf));
      const seen = room.messages.filter(({ id, actorId }) => ids.has(id) && actorId !== me.id);
      const fresh = seen.filter(({ readers }) => !readers.has(me.id));
      for (const message of fresh) {
        message.readers.set(me.id, world.now());
        // Raised here directly instead of through changed, since a single "read" event below
        // covers the whole batch.
        message.revision += 1;
      }
      // Answers do not move the mark, as their ids may lie above feed messages still unread:
      // having seen message 40 and answer 57 gives 40. The leading 0 covers an empty list.
      const last = Math.max(0, ...seen.filter(({ threadRootId }) => !threadRootId).map(({ id }) => id));
      // The mark moves forward only, so reading older pages does not make later messages unread
      // again.
      if (last > (room.marks.get(me.id) ?? room.firstMark)) room.marks.set(me.id, last);
      if (fresh.length) {
        const messageIds = fresh.map(({ id }) => id);
        tell(chatOf(world), { room, kind: "read", actorId: me.id, messageIds });
      }
      return echo(found);
    },
  }),
];
