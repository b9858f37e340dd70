import type { HiringCard, HiringEntity, HiringList } from "./hiring";
import type { OutboxEntry, WriteBody } from "./outbox";
import type { Reply } from "./reply";

export type HiringAction = "edit" | "convert" | "sms" | "status";

/** What hiring keeps on the device. Every refusal is a text for the person. */
export interface HiringOffline {
  /** A list or a catalogue; when the network fails, its copy of the last 24 hours. */
  pwaHiringRead(path: string, init?: RequestInit): Promise<Response>;
  /** A new lead or interview. Where the device cannot store it, it is sent directly. */
  pwaHiringEnqueue(path: `/api/${HiringList}`, body: WriteBody): Promise<OutboxEntry | { onlineReceipt: Reply }>;
  pwaHiringCommandEnqueue(
    entity: HiringEntity,
    card: HiringCard,
    action: HiringAction,
    fields: WriteBody,
  ): Promise<OutboxEntry>;
  pwaHiringCommandPending(entity: HiringEntity, id: string, city: string): Promise<boolean>;
  /** Shows the list's waiting writes of the current city at the top of `place`, and follows them from then on. */
  pwaHiringRenderPending(kind: HiringList, place: HTMLElement): Promise<void>;
  /** The card's own dialog for an edit that waits on the device. */
  pwaOpenHiringEdit(entity: HiringEntity, card: HiringCard): Promise<void>;
}

declare global {
  interface Globals {
    hiringOffline?(): Promise<HiringOffline | undefined>;
  }
}
