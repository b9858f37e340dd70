import type { SignedInProfile } from "./profile";

export type WorksetProfileKind = "photographer" | "hr" | "manager";

/** For whom, and for which city, views are prepared for work without a network. */
export interface WorksetInput {
  profile: SignedInProfile | null;
  profileKind: WorksetProfileKind;
  city: string;
  timeZone: string;
  /** Somebody only looks: nothing is prepared. */
  preview: boolean;
}

export interface WorksetBridge {
  getContext(): WorksetInput;
  request: typeof fetch;
  cityOperationalDateIso(timeZone: string): string;
}

export interface WorksetStep {
  id: string;
  title: string;
  /** Who reads and keeps it. */
  kind: "hiring" | "hrprep" | "scoped" | "operation" | "tasks" | "shift" | "unsupported";
  path: string;
  /** The server lists at most so many tasks. */
  cap?: number;
  requires?: readonly string[];
  reason?: string;
}

export interface SectionProof {
  savedAt: number;
  expiresAt: number;
  count: number | null;
  /** Why the copy is incomplete; empty when it is whole. */
  partial: string;
}

export interface WorksetSection extends WorksetStep, Partial<SectionProof> {
  state: "ready" | "partial" | "missing" | "failed" | "preparing";
  message: string;
}

export interface WorksetStatus {
  state: "unavailable" | "preparing" | "ready" | "partial";
  city?: string;
  date?: string;
  week?: string;
  profileKind?: WorksetProfileKind;
  sections: WorksetSection[];
  message: string;
}

export interface WorksetOperations {
  open(): Promise<boolean>;
  close(): void;
  status(): Promise<WorksetStatus>;
  prepare(options?: { retry?: boolean }): Promise<WorksetStatus>;
  pause(reason?: string): void;
  /** The prepared part of the lead or interview list, as a reply; null when there is none. */
  hiringSaved(path: string): Promise<Response | null>;
}

/** What the page's own small part of the workset shares with the part that loads on first use. */
export interface WorksetLink {
  bridge?: WorksetBridge;
  listeners: Set<(status: WorksetStatus) => void>;
}

/** Prepares one city's day and week for work without a network, by hand. */
export interface OfflineWorkset extends WorksetOperations {
  bind(bridge: WorksetBridge): OfflineWorkset;
  mountEntry(host: Element | null): HTMLElement | undefined;
  subscribe(listener: (status: WorksetStatus) => void): () => void;
}

declare global {
  interface Globals {
    loadOfflineWorkset(link: WorksetLink): Promise<WorksetOperations | undefined>;
  }
  var TarkelOfflineWorkset: OfflineWorkset | undefined;
}
