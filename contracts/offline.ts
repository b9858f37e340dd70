import type { SavedStartup } from "./state";

/** The saved-read layer. It is not built yet: every caller works without it. */
export interface OfflineReads {
  accessGeneration(): number;
  restoreStartup(): Promise<SavedStartup | null>;
  rememberIdentity(): Promise<void>;
}

/** The device's switch for offline access. Not built yet either; without it access counts as on. */
export interface OfflineAccess {
  isEnabled(): boolean;
  /** A check that stays true until offline access is switched off. */
  capture(): () => boolean;
}

/** Capability-bound offline reads and commands. Not built yet; without it every request goes to the network. */
export interface OfflineOperations {
  read(input: RequestInfo | URL, init?: RequestInit): Promise<Response>;
}

declare global {
  var TarkelOfflineReads: OfflineReads | undefined;
  var TarkelOfflineAccess: OfflineAccess | undefined;
  var TarkelOfflineOperations: OfflineOperations | undefined;
}
