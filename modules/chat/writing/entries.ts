import type { ChatAttachment, ChatCard, ChatMessageBody, ChatReader, ChatReply } from "../../../contracts/chat";
import { newClientKey } from "../../../lib/net/client-key";
import { serverNow } from "../../../lib/net/server-clock";
import { asRecord, parseJson } from "../../../lib/parse";

/** A message on its way to the server, as the device keeps it. Pages of other versions read the same records. */
export interface QueuedMessage {
  storageKey: string;
  actorId: string;
  roomId: string;
  /** The queue's order. */
  createdAt: string;
  /** By the server's clock: whoever reads it days later must not take it for news. */
  writtenAt?: string;
  /** Never changes between two attempts: its key proves that they are one message. */
  payload: ChatMessageBody;
  /** What the payload's ids stand for, to show it and to give it back to the draft. */
  attachments: readonly ChatAttachment[];
  /** Which of them are still being uploaded, by their upload: it goes with the last of them. */
  awaits?: readonly string[];
  reply: ChatReply | null;
  mentions: readonly ChatReader[];
  cards: readonly ChatCard[];
  /** Written while the app was open without a sign-in check: under which list of rooms. */
  coldScope?: string;
  /** The record that says that all messages of one send are on the device. */
  batchKey?: string;
  sendingAt?: number;
  attempts?: number;
  error?: string;
  /** Refused: nothing happens until the person acts. */
  blocked?: boolean;
  /** The server may have it. */
  ambiguous?: boolean;
  nextTry?: number;
}

/** What a message can hold. Only the room is always there. */
export interface Outgoing {
  roomId: string;
  /** Makes it an answer in that message's thread. */
  threadRootId?: number;
  body?: string;
  reply?: ChatReply | null;
  uploads?: readonly ChatAttachment[];
  awaits?: readonly string[];
  mentions?: readonly ChatReader[];
  cards?: readonly ChatCard[];
  requireAcknowledgement?: boolean;
  poll?: ChatMessageBody["poll"];
  forwardId?: number;
}

export const MOST = { text: 12_000, files: 10, mentions: 20, cards: 5 } as const;

/** The device has refused to take the message into the queue. */
export const NO_SPACE = "Не хватает места для очереди. Весь черновик сохранён, отправка не началась.";

export const OUTBOX_PREFIX = "tarkel:team-chat:outbox:v1:";

export function queuePrefix(actorId: string): string {
  return `${OUTBOX_PREFIX}${encodeURIComponent(actorId)}:`;
}

/** Of the markers that say that all messages of one send are on the device. */
export function batchPrefix(actorId: string): string {
  return `${queuePrefix(actorId)}batch:`;
}

export function newEntry(
  actorId: string,
  roomId: string,
  payload: ChatMessageBody,
  { uploads = [], awaits = [], reply = null, mentions = [], cards = [] }: Partial<Outgoing> = {},
): QueuedMessage {
  return {
    storageKey: `${queuePrefix(actorId)}${encodeURIComponent(roomId)}:${payload.clientKey}`,
    actorId,
    roomId,
    createdAt: new Date().toISOString(),
    writtenAt: new Date(serverNow()).toISOString(),
    payload,
    attachments: [...uploads],
    ...(awaits.length > 0 && { awaits }),
    reply,
    mentions: [...mentions],
    cards: [...cards],
  };
}

export function entryOf(actorId: string, message: Outgoing): QueuedMessage {
  const { roomId, body = "", reply, uploads = [], mentions = [], cards = [] } = message;
  const { threadRootId, poll, forwardId } = message;
  const payload: ChatMessageBody = {
    body: body.trim(),
    clientKey: newClientKey(),
    mentionActorIds: mentions.map(({ id }) => id),
    cardRefs: cards.map(({ ref }) => ref),
    requireAcknowledgement: message.requireAcknowledgement === true,
    ...(reply && { replyToId: reply.id }),
    ...(uploads.length > 0 && { attachmentIds: uploads.map(({ id }) => id) }),
    ...(threadRootId && { threadRootId }),
    ...(poll && { poll }),
    ...(forwardId && { forwardId }),
  };
  return newEntry(actorId, roomId, payload, message);
}

function isEntry(value: object): value is QueuedMessage {
  const { storageKey, payload, roomId }: Partial<QueuedMessage> = value;
  return Boolean(storageKey && roomId && payload?.clientKey);
}

/** Nothing for what is no message of this person: another version's record, or a batch marker. */
export function parseEntry(text: string | null, actorId: string): QueuedMessage | undefined {
  const value = asRecord(parseJson(text));
  return isEntry(value) && value.actorId === actorId ? value : undefined;
}

/** Whether the server may have the message already: then taking it back could put it there twice. */
export function isUnsettled({ sendingAt, ambiguous, attempts }: QueuedMessage): boolean {
  return Boolean(sendingAt || ambiguous || (attempts && ambiguous === undefined));
}
