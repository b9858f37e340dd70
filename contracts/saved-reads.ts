import type { StillCurrent } from "./globals/shell";
import type { SignedInProfile } from "./profile";
import type { AppState, SavedStartup } from "./state";

export interface SavedEntry {
  data: unknown;
  savedAt: number;
  title: string;
}

export interface ListedRead extends SavedEntry {
  /** The address, with its query sorted. */
  path: string;
  /** The query in words, such as the city and the month. */
  context: string;
}

/** The chat's rooms as the server last listed them. */
export interface ColdChatCatalog {
  actorId: string;
  scope: string;
  savedAt: number;
  sessionPrincipal: string;
  rooms: { id: string; title: string; kind: string; city: string }[];
  valid: StillCurrent;
}

/** One opening of the viewer of saved sections. */
export interface SavedReadsView {
  entries: readonly ListedRead[];
  first: ListedRead | undefined;
  notice: string;
  holds: StillCurrent;
  close(): void;
  /** Fires when the viewer has to go, for whatever reason. */
  signal: AbortSignal;
}

/** Copies of listed reads, kept for 24 hours for one person. No lookup ever fails: it finds nothing. */
export interface OfflineReads {
  /**
   * Only once the profile, the cities and the mode are final: a change of any of them erases the device's copies.
   * `getEpoch` answers something else as soon as something else is on screen.
   */
  bind(bridge: { state: AppState; getEpoch(): unknown }): OfflineReads;
  /** Raised whenever the copies are forgotten, in this tab or another. */
  accessGeneration(): number;
  /** A check that stays true while a 401 or 403 to this request would be meant for the present person. */
  captureDenial(input: RequestInfo | URL): StillCurrent;
  forget(): Promise<void>;

  /** Sends through `network` and answers a saved copy only when that fails in transport. */
  request(input: RequestInfo | URL, init?: RequestInit, network?: typeof fetch): Promise<Response>;
  /** Whether the newest answer that this page was to keep of the address is stored. */
  whenReadSaved(input: RequestInfo | URL): Promise<boolean>;
  /** Raised whenever a saved copy is answered in place of the network. */
  cachedReadGeneration(): number;

  /** The reduced copy for display; with `ordinary`, the complete reply. */
  getSavedEntry(input: RequestInfo | URL, ordinary?: boolean): Promise<SavedEntry | null>;
  getSaved(input: RequestInfo | URL): Promise<unknown>;
  savedEntries(): Promise<ListedRead[]>;
  getChatCatalog(profile: SignedInProfile): Promise<ColdChatCatalog | null>;

  rememberIdentity(): Promise<boolean>;
  restoreStartup(): Promise<SavedStartup | null>;

  openSaved(): Promise<boolean>;
  /** Without a signed-in profile, for whoever was signed in last. */
  coldOpen(): Promise<boolean>;
  mountEntry(container: Element | null): HTMLElement | null;
  close(): void;
}

declare global {
  interface Globals {
    showSavedReads(view: SavedReadsView): Promise<boolean | undefined>;
  }
  interface WindowEventMap {
    "tarkel:offline-reads-invalidated": Event;
  }
  var TarkelOfflineReads: OfflineReads | undefined;
}
