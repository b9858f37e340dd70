// What the team chat's client and server say to each other under `/api/team-chat`. Every reply also holds `ok`, and
// every write may carry `expectedActorId`: for anybody else it is refused with 409 `actor_changed`.
import type { AccountRole } from "./account-access";
import type { OfflineCapabilityLease } from "./offline-operations";
import type { Reply } from "./reply";

export interface ChatActor {
  /** "e:" and the employee's id, or "t:" and the id of the profile. */
  id: string;
  name: string;
  role?: AccountRole;
  /** The title of the city where a photographer works. */
  cityTitle?: string;
  /** Absent for who has no photo. */
  avatarUrl?: string;
  /** Works here no more, or their access is closed: what is written to them stays unread. */
  hasLeft?: true;
}

/**
 * "staff" is the one room of all managers, "management" that of a city's managers and "team" that of everybody in a
 * city; the rights to the city decide who has them. "dm" is for two people, "group" for whom its maker chose.
 */
export type ChatRoomKind = "staff" | "management" | "team" | "dm" | "group";

export interface ChatRoom {
  id: string;
  /** In a direct room the other person's name. */
  title: string;
  kind: ChatRoomKind;
  system: boolean;
  /** The code of a system room's city, else empty. */
  city: string;
  /** Raised by a change of the title or the members, never by a message. */
  revision: number;
  /** Empty where the read left them out. */
  members: ChatActor[];
  memberCount: number;
  /** The other person of a direct room. */
  peer?: ChatActor;
  /** False for observers, who only read. */
  canWrite: boolean;
  lastEventId: number;
  /** How often something that was said here has been changed or taken back: with it devices drop their copies of the room. */
  textChanges?: number;
  /** Of the main feed: answers in a thread never stand here. */
  lastMessage: ChatMessage | null;
  /** Others' undeleted messages of the main feed after the read mark, and answers in discussions that concern the reader. */
  unreadCount: number;
  /** The first of them in the main feed; 0 when there is none. */
  firstUnreadId: number;
  /** The message under which the first unread answer stands; absent when there is none. */
  unreadThreadId?: number;
}

export interface ChatAttachment {
  id: string;
  name: string;
  mime: string;
  /** Bytes. */
  size: number;
  /** Raster pictures and audio are shown in place, everything else is a download. For the room's members only. */
  url: string;
  /** Pixels of a picture, as the client measured them. */
  width?: number;
  height?: number;
  /** Seconds of a voice note. */
  duration?: number;
}

export interface ChatReaction {
  emoji: string;
  count: number;
  mine: boolean;
  /** The names of those who chose it. */
  names: string[];
}

export interface ChatPollOption {
  id: number;
  text: string;
  votes: number;
  mine: boolean;
}

/** One choice each; a later vote takes the place of the earlier one. */
export interface ChatPoll {
  question: string;
  options: ChatPollOption[];
  votes: number;
}

/** What a CRM card opens. */
export type ChatCardNavigation =
  | { type: "day_plan"; city: string; date: string; cityTitle?: string }
  | { type: "employee"; city: string; employeeId: string }
  | { type: "payout"; payoutKind: "employee"; city: string; month: string; payoutId: string }
  | {
      type: "payout";
      payoutKind: "regional" | "director";
      city: string;
      month: string;
      date: string;
      regionalUid: string;
    };

export interface ChatCard {
  /** Goes back to the server as one of `cardRefs`. */
  ref: string;
  type: ChatCardNavigation["type"];
  /** Empty when it is not available. */
  title: string;
  /** A second, smaller line: the city, the month. */
  note: string;
  /** Judged for each reader: false for who may not see the record, and for one that is gone. */
  available: boolean;
  navigation?: ChatCardNavigation;
}

export interface ChatReply {
  id: number;
  threadRootId?: number;
  author: ChatActor;
  body: string;
  attachments: ChatAttachment[];
  deletedAt?: string;
}

/** "Ознакомился" of an important message. */
export interface ChatAcknowledgement {
  /** This reader is asked for it and has not given it yet. */
  required: boolean;
  mine: boolean;
  count: number;
  /** How many are asked: the members without the author. */
  total: number;
}

export interface ChatReader {
  id: string;
  name: string;
}

export interface ChatMessage {
  id: number;
  roomId: string;
  /** Set on the answers of a thread, which never stand in the main feed. */
  threadRootId?: number;
  actorId: string;
  author: ChatActor;
  body: string;
  createdAt: string;
  /** Where it has waited on the author's device for long. */
  writtenAt?: string;
  editedAt?: string;
  /** Its text, files, cards, mentions, poll and reactions are gone from the server too. */
  deletedAt?: string;
  /** 1 for a new message; rises with every change, a reaction or a reader included. */
  revision: number;
  /** The last event about it. */
  eventId: number;
  /** On the author's own copy only. */
  clientKey?: string;
  attachments: ChatAttachment[];
  reactions: ChatReaction[];
  mentions: ChatActor[];
  mentionedMe: boolean;
  cards: ChatCard[];
  poll: ChatPoll | null;
  reply: ChatReply | null;
  forwardedFrom?: { author: ChatActor; createdAt: string };
  acknowledgement?: ChatAcknowledgement;
  pinned: boolean;
  /** Undeleted answers in its thread. */
  replyCount: number;
  /** At most 20; this reader is always among them once they have read it. */
  readBy: ChatReader[];
  readByCount: number;
  canEdit: boolean;
  canDelete: boolean;
  /** Only on the message of an event: true for the event that created it, never for a later one. */
  notification?: { eligible: boolean };
  /** What an edit or a deletion from the device's queue is compared with. */
  _offlineCurrent: ChatMessageBaseline;
}

export interface ChatMessageBaseline {
  id: number;
  /** Of the text alone: no reaction, reader or answer moves it. */
  textRevision: number;
  deleted: boolean;
}

/**
 * "message" is a new or changed message, "read" tells who read which, "reminder" is for its owner alone. "room" has no
 * message: title or members changed.
 */
export interface ChatEvent {
  id: number;
  roomId: string;
  kind: "message" | "read" | "reminder" | "room";
  actorId: string;
  /** As it is now, not as it was at the event. */
  message?: ChatMessage;
  payload: { messageIds?: number[] };
  /** Of a reminder. */
  dueAt?: string;
}

// ---- Reads

/** POST `/bootstrap`, and GET for an observer. */
export interface ChatBootstrapReply extends Reply {
  actor: ChatActor;
  /** Some servers call them `items`, and the last event `cursor`. */
  rooms: ChatRoom[];
  items?: ChatRoom[];
  /** Left out with `includePeople=0`. */
  people?: ChatActor[];
  lastEventId: number;
  coldTextProtocol: 1;
  /** The account: "a:" and 32 hexadecimal digits. */
  sessionPrincipal: string;
}

/** GET `/rooms?includeMembers=`. Only it carries the lease for own edits, deletions and new groups. */
export interface ChatRoomsReply extends Reply {
  actor: ChatActor;
  items: ChatRoom[];
  /** For the city "personal". */
  offlineOperations: OfflineCapabilityLease;
  /** A new group compares nothing. */
  offlineCurrent: null;
  coldTextProtocol: 1;
  sessionPrincipal: string;
}

/** What a reply about one room echoes. */
export interface ChatRoomEcho extends Reply {
  actorId: string;
  roomId: string;
}

/** GET `/rooms/<room>`, with its members. POST `/groups` and POST `/direct` answer it too. */
export interface ChatRoomReply extends ChatRoomEcho {
  /** The room's id, by which a queued creation is known. */
  id: string;
  room: ChatRoom;
}

/** GET `/people?q=`: with whom a direct room or a group can be made. */
export interface ChatPeopleReply extends Reply {
  actorId: string;
  items: ChatActor[];
}

/** GET `/events?afterId=&limit=` */
export interface ChatEventsReply extends Reply {
  actorId: string;
  /** Every room that the person has now. Without it only the list of rooms tells. */
  roomIds?: string[];
  items: ChatEvent[];
  nextCursor: number;
  hasMore: boolean;
}

/**
 * GET `/rooms/<room>/messages?limit=` with `beforeId` or `afterId`, and `/rooms/<room>/context?messageId=&limit=` for the
 * stretch around one message. The main feed, in rising order of the ids.
 */
export interface ChatMessagesReply extends ChatRoomEcho {
  items: ChatMessage[];
  /** Older ones exist before the first item. */
  hasMore: boolean;
  /** Newer ones exist after the last. */
  hasNewer: boolean;
  /** Of the stretch around an answer in a thread: the message that it answers, which stands in the feed. */
  threadRootId?: number;
}

/** GET `/rooms/<room>/pins`, the newest pin first. */
export interface ChatPinsReply extends ChatRoomEcho {
  items: ChatMessage[];
}

/** GET `/rooms/<room>/thread?messageId=&limit=&beforeId=` */
export interface ChatThreadReply extends ChatRoomEcho {
  root: ChatMessage;
  items: ChatMessage[];
  nextBeforeId: number | null;
  hasMore: boolean;
}

export type ChatLibraryType = "photo" | "audio" | "file" | "link";

export interface ChatLibraryItem {
  messageId: number;
  threadRootId?: number;
  author: ChatActor;
  createdAt: string;
  type: ChatLibraryType;
  attachment?: ChatAttachment;
  /** Of a link in a text. */
  url?: string;
}

/** GET `/rooms/<room>/library?type=&beforeId=`, newest first. */
export interface ChatLibraryReply extends ChatRoomEcho {
  items: ChatLibraryItem[];
  nextBeforeId: number | null;
}

/** GET `/messages/<id>/readers` */
export interface ChatReadersReply extends ChatRoomEcho {
  items: (ChatActor & { readAt: string; acknowledged: boolean })[];
}

/** "mention": this reader is named. */
export type ChatSearchType = ChatLibraryType | "text" | "mention";

/** A value of `type` in GET `/search`, whose other keys are `q`, `roomId`, `authorId`, `dateFrom`, `dateTo`, `timeZone`. */
export interface ChatSearchReply extends Reply {
  actorId: string;
  items: (ChatMessage & { roomTitle: string })[];
  hasMore: boolean;
  nextCursor: string | null;
}

/** GET `/attention`: unread mentions, unconfirmed important messages and due reminders, newest first. */
export interface ChatAttentionReply extends Reply {
  actorId: string;
  items: {
    kind: "mention" | "answer" | "acknowledgement" | "reminder";
    roomTitle: string;
    at: string;
    message: ChatMessage;
  }[];
}

/** GET `/cards?city=&q=&type=`: what the caller can attach from that city. */
export interface ChatCardsReply extends Reply {
  actorId: string;
  items: ChatCard[];
}

export interface ChatTaskBadge {
  id: number;
  status: string;
  title: string;
  assignee: { name: string } | null;
  dueDate: string;
  dueTime: string;
  overdue: boolean;
}

/** GET `/rooms/<room>/tasks?messageIds=`, and with `taskId` also the one task, as the tasks screen has it. */
export interface ChatTasksReply extends ChatRoomEcho {
  items: { messageId: number; tasks: ChatTaskBadge[] }[];
  selectedTask?: Reply;
}

// ---- Writes

/** POST `/rooms/<room>/messages`. A repeated key answers the same message. */
export interface ChatMessageBody {
  clientKey: string;
  /** At most 12,000 characters. May be empty beside a file, a mention, a card, a poll or a forwarded message. */
  body: string;
  mentionActorIds: string[];
  cardRefs: string[];
  /** Files uploaded to this room by this person, each for one message. */
  attachmentIds?: string[];
  replyToId?: number;
  threadRootId?: number;
  requireAcknowledgement?: boolean;
  poll?: { question: string; options: string[] };
  /** A message of any room that the person has; its text and files are copied. */
  forwardId?: number;
  offlineTextProtocol?: 1;
  expectedSessionPrincipal?: string;
  /** When the person has sent it off. Not among what a repeated key must repeat. */
  writtenAt?: string;
}

export interface ChatSentReply extends ChatRoomEcho {
  message: ChatMessage;
  offlineTextProtocol: 1;
  sessionPrincipal: string;
}

/** The bodies of POST `/messages/<id>/<action>`; the answer is the message as it is now. */
export interface ChatMessageActions {
  edit: { body: string; expectedRevision?: number };
  delete: object;
  pin: { pinned: boolean };
  /** `on: false` takes one's reaction back. */
  react: { emoji: string; on: boolean };
  vote: { optionId: number };
  acknowledge: object;
}

export interface ChatMessageReply extends ChatRoomEcho {
  message: ChatMessage;
}

/** POST `/groups`. The maker is a member without being named. */
export interface ChatGroupBody {
  title: string;
  memberIds: string[];
}

/** POST `/rooms/<room>/attachments`. More than 20 MB are refused with 413 `attachment_too_large`. */
export interface ChatUploadBody {
  /** A repeated key answers the same file. */
  clientKey: string;
  name: string;
  /** The file's own type. Only a recording's is asked: its bytes do not tell sound from film. */
  mime: string;
  /** A "data:" address or bare base 64. */
  data: string;
  width?: number;
  height?: number;
  duration?: number;
}

export interface ChatUploadReply extends ChatRoomEcho {
  attachment: ChatAttachment;
}

export interface ChatTranscript {
  status: "queued" | "processing" | "ready" | "error" | "unavailable";
  text?: string;
  /** The text in pieces, each with its second in the recording. */
  segments?: { start?: number; text: string }[];
  error?: string;
}

/**
 * GET `/rooms/<room>/attachments/<id>/transcript`: the first call starts the work, later ones ask for its result. Our
 * local server has no speech recogniser and always answers "unavailable".
 */
export interface ChatTranscriptReply extends ChatRoomEcho {
  transcript: ChatTranscript;
}

/** What of a draft travels. One of a thread names its root, also in the query of the GET. */
export interface ChatDraftFields {
  body: string;
  replyToId: number | null;
  attachmentIds: string[];
  sendMode: "album" | "separate";
  mentionActorIds: string[];
  cardRefs: string[];
  requireAcknowledgement: boolean;
}

/** Revision 0 and empty fields before the first write. */
export interface ChatStoredDraft extends ChatDraftFields {
  revision: number;
  /** What the ids above stand for. What is gone is missing here, and its id there. */
  reply: ChatReply | null;
  attachments: ChatAttachment[];
  mentions: ChatActor[];
  cards: ChatCard[];
}

export interface ChatDraftReply extends ChatRoomEcho {
  draft: ChatStoredDraft;
}

export interface ChatRoomPreference {
  roomId: string;
  revision: number;
  pinned: boolean;
  muted: boolean;
}

/** GET `/preferences`: the rooms whose preference was ever changed. */
export interface ChatPreferencesReply extends Reply {
  actorId: string;
  items: ChatRoomPreference[];
}

/** POST `/rooms/<room>/preferences`. An outdated revision is refused with 409 `state_conflict`. */
export interface ChatPreferenceBody {
  pinned: boolean;
  muted: boolean;
  expectedRevision: number;
  clientKey: string;
}

export interface ChatPreferenceReply extends ChatRoomEcho {
  preference: ChatRoomPreference;
}

export interface ChatFolder {
  id: string;
  name: string;
  roomIds: string[];
}

export interface ChatTemplate {
  id: string;
  title: string;
  body: string;
}

/** When its time comes, an event of the kind "reminder" follows. */
export interface ChatReminder {
  id: string;
  roomId: string;
  messageId: number;
  dueAt: string;
  status: "pending" | "done";
}

/** One person's document, written whole. */
export interface ChatWorkspace {
  folders: ChatFolder[];
  archivedRoomIds: string[];
  saved: Reply[];
  notes: Reply[];
  /** At most 50. */
  templates: ChatTemplate[];
  reminders: ChatReminder[];
  settings: { density: string; fontSize: number };
}

/** GET and POST `/workspace`. A reminder carries its message while the person still has its room. */
export interface ChatWorkspaceReply extends Reply {
  actorId: string;
  revision: number;
  workspace: ChatWorkspace & { reminders: (ChatReminder & { message?: ChatMessage })[] };
}

/** A text that waits on the server for its time. Only its author sees it. */
export interface ChatScheduledText {
  id: string;
  roomId: string;
  body: string;
  sendAt: string;
  mentions: ChatActor[];
  /** Why it could not be sent when its time came; empty while it waits. */
  error: string;
}

/** GET and POST `/rooms/<room>/scheduled`, and POST `/rooms/<room>/scheduled/<id>/cancel`: what still waits. */
export interface ChatScheduledReply extends ChatRoomEcho {
  items: ChatScheduledText[];
}

// ---- The device that gets pushes

/** GET `/push/status` */
export interface ChatPushStatusReply extends Reply {
  actorId: string;
  subscriptions: { id: string; enabled: 0 | 1 }[];
}

/** POST `/push/prepare-key` */
export interface ChatPushKeyReply extends Reply {
  actorId: string;
  /** Base64url without padding. */
  publicKey: string;
}

/** POST `/push/subscribe`; refused with 409 `push_actor_changed` for a subscription of another person. */
export interface ChatPushSubscribeReply extends Reply {
  actorId: string;
  subscriptionId: string;
}

/** What the service worker gets, as JSON. It is shown only while that person's device is bound and not in the room. */
export interface ChatPushMessage {
  kind: "team_chat";
  actorId: string;
  subscriptionId: string;
  roomId: string;
  messageId: number;
  title: string;
  body: string;
}

/** For whom this device shows chat pushes. */
export interface ChatPushBinding {
  actorId: string;
  subscriptionId: string;
}

/** From the page to the service worker, which answers `{ ok: true }` on the port that came along. */
export interface ChatPushBind {
  type: "chat-push-bind";
  /** Null: for nobody. */
  binding: ChatPushBinding | null;
}

/** From the service worker to a page, before a push is shown. Answered with `{ matches, visible }`. */
export interface ChatPushIdentify extends ChatPushBinding {
  type: "chat-push-identify";
  roomId: string;
}

/** From the service worker to the page that takes a tapped push. Answered with `{ opened }`. */
export interface ChatPushOpen extends ChatPushBinding {
  type: "chat-push-open";
  roomId: string;
  messageId: number;
}
