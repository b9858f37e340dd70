import type { HiringCard, HiringEntity, HiringList } from "./hiring";
import type { OutboxEntry, WriteBody } from "./outbox";
import type { Reply } from "./reply";

export type HiringAction = "edit" | "convert" | "sms" | "status";

/** What hiring keeps on the device. Every refusal is a text for the person. */
export interface HiringOffline {
  /** A list or a catalogue; when the network fails, its copy of the last 24 hours. */
  readHiring(path: string, init?: RequestInit): Promise<Response>;
  /** That copy alone, without asking the network. */
  savedHiring(path: string): Promise<Response | undefined>;
  /** A new lead or interview. Where the device cannot store it, it is sent directly. */
  enqueueCandidate(path: `/api/${HiringList}`, body: WriteBody): Promise<OutboxEntry | { onlineReceipt: Reply }>;
  enqueueHiringCommand(
    entity: HiringEntity,
    card: HiringCard,
    action: HiringAction,
    fields: WriteBody,
  ): Promise<OutboxEntry>;
  /**
   * A mark that corrects a waiting one goes out after it, on the card as that has left it. Answers its key, or nothing where
   * none waits.
   */
  noteNextMark(entity: HiringEntity, id: string, fields: WriteBody): Promise<string | undefined>;
  isHiringCommandPending(entity: HiringEntity, id: string, city: string): Promise<boolean>;
  /** The dialog of an interview's contacts, whose edit waits on the device. */
  openHiringEdit(entity: "interview", card: HiringCard): Promise<void>;
}

declare global {
  interface Globals {
    hiringOffline?(): Promise<HiringOffline | undefined>;
  }
}
