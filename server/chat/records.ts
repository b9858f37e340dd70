// The team chat's records. Whatever names a person does so by their chat id, "e:12" or "t:3".
import type { ChatDraftFields, ChatEvent, ChatRoomKind, ChatRoomPreference, ChatWorkspace } from "../../contracts/chat";
import type { StoredFile } from "../ground/files";
import { worldRecords } from "../ground/records";
import type { City, World } from "../ground/world";

export interface ChatFile extends StoredFile {
  ownerId: string;
  clientKey: string;
  /** 0 until a message brings it. */
  messageId: number;
  width?: number;
  height?: number;
  duration?: number;
}

export interface StoredPoll {
  question: string;
  options: { id: number; text: string }[];
  /** Who chose which. */
  votes: Map<string, number>;
}

export interface StoredMessage {
  id: number;
  /** 0 in the main feed. */
  threadRootId: number;
  actorId: string;
  /** As the author was called then, for when their record is gone. */
  authorName: string;
  body: string;
  createdAt: number;
  writtenAt?: number;
  editedAt?: number;
  deletedAt?: number;
  revision: number;
  textRevision: number;
  eventId: number;
  clientKey: string;
  /** Of what was sent under the key. Gone with the message. */
  fingerprint: string;
  files: ChatFile[];
  mentions: string[];
  cards: string[];
  poll?: StoredPoll;
  replyToId: number;
  forwarded?: { actorId: string; authorName: string; createdAt: number };
  /** Set on an important message: who has confirmed it. */
  acknowledgedBy?: Set<string>;
  /** In the order in which they were first chosen. */
  reactions: Map<string, Set<string>>;
  /** Who read it, and when. */
  readers: Map<string, number>;
  pinnedAt?: number;
  /** Tasks that belong to it although their description does not name it. */
  taskIds: number[];
}

export interface StoredRoom {
  id: string;
  kind: ChatRoomKind;
  title: string;
  /** Of a city's two rooms. */
  city: City | null;
  /** Of a direct room, or of a group, whose maker comes first. The city rights decide who has a system room. */
  memberIds: string[];
  /** Only they have a direct room in which nothing was written yet. */
  openedBy: Set<string>;
  revision: number;
  lastEventId: number;
  /** In rising order of the ids, threads included. */
  messages: StoredMessage[];
  /** Files on their way to a message. */
  uploads: ChatFile[];
  /** The last message that each person has read. */
  marks: Map<string, number>;
  /** For who has never read anything here. */
  firstMark: number;
}

export interface StoredEvent {
  id: number;
  room: StoredRoom;
  kind: ChatEvent["kind"];
  actorId: string;
  message?: StoredMessage;
  /** It is the event with which the message came. */
  isCreation?: true;
  messageIds?: number[];
  /** A reminder's owner: nobody else hears of it. */
  onlyFor?: string;
  dueAt?: number;
}

export interface ChatRecords {
  rooms: Map<string, StoredRoom>;
  /** An event's id is its place in the list, counted from 1. */
  events: StoredEvent[];
  lastMessageId: number;
}

/** What a repeated write is known by. Its text is not kept: it may have been deleted since. */
interface Revisioned {
  revision: number;
  lastKey: string;
}

export interface StoredDraft extends ChatDraftFields, Revisioned {}

export interface ScheduledText {
  id: string;
  roomId: string;
  actorId: string;
  clientKey: string;
  body: string;
  mentionActorIds: string[];
  sendAt: number;
  error: string;
}

interface Belongings {
  /** By room, or by room and thread. */
  drafts: Map<string, StoredDraft>;
  preferences: Map<string, Omit<ChatRoomPreference, "roomId"> & Revisioned>;
  workspace: Revisioned & { data: ChatWorkspace };
  /** The reminders that have had their event. */
  reminded: Set<string>;
  /** Keys of texts that were ever scheduled. */
  scheduledKeys: Set<string>;
}

/** Apart from the rooms: the due work looks here at every request and must not seed the chat. */
export const personalOf = worldRecords("chat.personal", () => ({
  people: new Map<string, Belongings>(),
  scheduled: [] as ScheduledText[],
  /** Ids of scheduled texts that have gone: these can no longer be cancelled. */
  sent: new Set<string>(),
}));

const EMPTY_WORKSPACE: ChatWorkspace = {
  folders: [],
  archivedRoomIds: [],
  saved: [],
  notes: [],
  templates: [],
  reminders: [],
  settings: { density: "comfortable", fontSize: 16 },
};

export function belongingsOf(world: World, actorId: string): Belongings {
  const { people } = personalOf(world);
  const known = people.get(actorId) ?? {
    drafts: new Map(),
    preferences: new Map(),
    workspace: { revision: 0, lastKey: "", data: EMPTY_WORKSPACE },
    reminded: new Set(),
    scheduledKeys: new Set(),
  };
  people.set(actorId, known);
  return known;
}

export function newRoom(fields: Pick<StoredRoom, "id" | "kind" | "title"> & Partial<StoredRoom>): StoredRoom {
  return {
    city: null,
    memberIds: [],
    openedBy: new Set(),
    revision: 1,
    lastEventId: 0,
    messages: [],
    uploads: [],
    marks: new Map(),
    firstMark: 0,
    ...fields,
  };
}

export function newMessage(fields: Pick<StoredMessage, "id" | "actorId" | "createdAt"> & Partial<StoredMessage>) {
  const message: StoredMessage = {
    threadRootId: 0,
    authorName: "",
    body: "",
    revision: 1,
    textRevision: 1,
    eventId: 0,
    clientKey: "",
    fingerprint: "",
    files: [],
    mentions: [],
    cards: [],
    replyToId: 0,
    reactions: new Map(),
    readers: new Map(),
    taskIds: [],
    ...fields,
  };
  return message;
}

/** Records an event, and with it the new state of its message and room. */
export function tell(chat: ChatRecords, event: Omit<StoredEvent, "id">): void {
  const id = chat.events.length + 1;
  chat.events.push({ ...event, id });
  if (event.onlyFor) return;
  event.room.lastEventId = id;
  if (event.message) event.message.eventId = id;
}

export function feedOf({ messages }: StoredRoom): StoredMessage[] {
  return messages.filter(({ threadRootId }) => !threadRootId);
}

export function answersTo({ messages }: StoredRoom, rootId: number): StoredMessage[] {
  return messages.filter(({ threadRootId }) => threadRootId === rootId);
}
