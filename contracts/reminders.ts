// Personal reminders: what the settings' tab, the offline layer and the server agree on.
import type { OutboxEntry, ReminderKind as ReminderWrite, WriteBody } from "./outbox";

export type ReminderKind = "once" | "daily" | "weekly" | "monthly" | "interval";

/** A reminder as the server last reported it; sent back unchanged as the `expectedCurrent` of the next write. */
export interface ReminderState {
  text: string;
  kind: ReminderKind;
  /** "HH:MM"; empty for a kind without a time of day. */
  timeHm: string;
  /** 0 is Monday. */
  weekday: number | null;
  monthDay: number | null;
  intervalMin: number | null;
  /** UTC minus local time: a device at UTC+7 has -420. */
  tzOffsetMin: number;
  /** "YYYY-MM-DD HH:MM"; empty once it will not fire again. */
  nextFireUtc: string;
  /** Null: without a limit. */
  countLeft: number | null;
  enabled: boolean;
  createdAt: string;
}

export interface ReminderRecord {
  /** 24 hexadecimal digits in lower case. */
  id: string;
  text: string;
  kind: ReminderKind;
  timeHm: string;
  weekday: number | null;
  monthDay: number | null;
  intervalMin: number | null;
  countLeft: number | null;
  enabled: boolean;
  /** Shown as it comes, "16.07 09:00"; empty when it will not fire again. */
  nextLocal: string;
  offlineState: ReminderState;
}

/** GET /api/reminders */
export interface RemindersReply {
  ok: true;
  items: ReminderRecord[];
  offlineWriteProtocol: 1;
  /** The owner: "a:" and 32 hexadecimal digits. */
  actorRef: string;
  /** Only in a copy that was saved on the device. */
  offlineSavedAt?: number;
}

/** POST /api/reminders and /api/reminders/:id/edit */
export interface ReminderBody {
  text: string;
  kind: ReminderKind;
  timeHm?: string | null;
  weekday?: number | null;
  monthDay?: number | null;
  intervalMin?: number | null;
  tzOffsetMin: number;
  /** "YYYY-MM-DD HH:MM" by the clock of `tzOffsetMin`. */
  onceLocal?: string | null;
  /** Null or 0: without a limit. */
  count?: number | null;
}

export interface ReminderReceipt {
  operation: "reminder.create" | "reminder.edit" | "reminder.toggle" | "reminder.delete";
  clientKey: string;
  actorRef: string;
  reminderId: string;
}

/** The answer to each write; `/toggle` takes `enabled`, `/delete` nothing of its own. */
export interface ReminderWriteReply {
  ok: true;
  /** Null after a deletion. */
  reminder: ReminderRecord | null;
  deleted?: 1;
  /** Only for a command from the outbox. */
  offlineReceipt?: ReminderReceipt;
}

/** What keeps reminders usable without a network. Every refusal is a text for the person. */
export interface ReminderOffline {
  /** The list; when the network fails, its copy of the last 24 hours. */
  readReminders(path?: string, init?: RequestInit): Promise<Response>;
  /** That copy alone, without asking the network. Throws where the person has no lease for reminders. */
  savedReminders(): Promise<Response | undefined>;
  enqueueReminder(path: string, body: WriteBody, kind: ReminderWrite): Promise<OutboxEntry>;
}

declare global {
  interface Globals {
    reminderOffline?(): Promise<ReminderOffline | undefined>;
  }
}
