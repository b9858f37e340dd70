import type { SignedInProfile } from "./profile";
import type { SavedStartup } from "./state";

/** The saved-read layer. It is not built yet: every caller works without it. */
export interface OfflineReads {
  accessGeneration(): number;
  /** Raised whenever a saved copy is answered in place of the network. */
  cachedReadGeneration(): number;
  restoreStartup(): Promise<SavedStartup | null>;
  rememberIdentity(): Promise<void>;
  /** Sends through `network` and answers a saved copy only when that fails in transport. */
  request(input: RequestInfo | URL, init: RequestInit | undefined, network: typeof fetch): Promise<Response>;
  captureDenial(input: RequestInfo | URL): () => boolean;
  forget(): Promise<void>;
}

/** For whom, and for which city, views are prepared for work without a network. */
export interface WorksetContext {
  profile: SignedInProfile | null;
  profileKind: "photographer" | "hr" | "manager";
  city: string;
  timeZone: string;
  /** Somebody only looks: nothing is prepared. */
  preview: boolean;
}

/** Prepares a day and a week for work without a network. Not built yet. */
export interface OfflineWorkset {
  bind(bridge: {
    getContext(): WorksetContext;
    request: typeof fetch;
    cityOperationalDateIso(timeZone: string): string;
  }): void;
}

declare global {
  var TarkelOfflineReads: OfflineReads | undefined;
  var TarkelOfflineWorkset: OfflineWorkset | undefined;
}
