// Messages to the staff: to people in person, or to the cities' work chats.
import type { OfflineCapabilityLease } from "./offline-operations";

export type BroadcastChannel = "telegram" | "vk";

export type BroadcastScope =
  { kind: "all" } | { kind: "cities"; cities: string[] } | { kind: "people"; employee_ids: string[] };

/** POST /api/broadcasts */
export interface BroadcastRequest {
  text: string;
  /** Settled when it arrives: "all" means the sender's cities. */
  scope: BroadcastScope;
  mode: "personal" | "workchats";
  channels: BroadcastChannel[];
  /** The answer of POST /api/broadcasts/media, for work chats alone. */
  mediaId?: string | null;
  options: { pin: boolean; mention_all: boolean };
  /** A queued broadcast carries the picture itself. */
  data?: File;
  name?: string;
  mime?: string;
}

export interface BroadcastTarget {
  id: string;
  name: string;
  city: string;
  /** Empty where there is none. */
  photo: string;
  /** Whether a personal message can reach them. */
  tg: boolean;
}

/** GET /api/broadcasts/targets: the active employees of the caller's cities. */
export interface BroadcastTargetsReply {
  ok: true;
  targets: BroadcastTarget[];
  offlineOperations: OfflineCapabilityLease;
  /** The caller's cities as pairs of code and title. */
  offlineCurrent: { cities: [code: string, title: string][] };
}

export interface BroadcastItem {
  id: number;
  text: string;
  mode: BroadcastRequest["mode"];
  scope: BroadcastScope;
  channels: BroadcastChannel[];
  options: BroadcastRequest["options"];
  hasMedia: boolean;
  authorName: string;
  /** ISO 8601 with "Z", as all times here. */
  createdAt: string;
  /** Recipients, those without Telegram too, or chat deliveries. */
  total: number;
  sent: number;
  read: number;
  queued: number;
  blocked: number;
  error: number;
}

/** GET /api/broadcasts: newest first, within the caller's cities. */
export interface BroadcastsReply {
  ok: true;
  items: BroadcastItem[];
}

export interface BroadcastRecipient {
  employeeId: string;
  name: string;
  city: string;
  photo: string;
  status: "sent" | "queued" | "blocked" | "error";
  /** Empty until the person has read it. */
  readAt: string;
  error: string;
}

export interface BroadcastDelivery {
  city: string;
  channel: BroadcastChannel;
  status: "sent" | "sent_unpinned" | "queued" | "sending" | "error";
  pinnedAt: string;
  sentAt: string;
  error: string;
}

/** GET /api/broadcasts/<id>: one of the two lists is empty. */
export interface BroadcastReply {
  ok: true;
  broadcast: BroadcastItem;
  recipients: BroadcastRecipient[];
  deliveries: BroadcastDelivery[];
}

/** The answer to a new broadcast. */
export interface BroadcastCreated {
  ok: true;
  id: number;
  queued: number;
  blocked: number;
}
