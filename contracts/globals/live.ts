import type { LiveFields } from "../live";
import type { SignedInProfile } from "../profile";

declare global {
  interface Globals extends LiveFields {
    startLiveSync(): void;
    liveSyncTick(): Promise<void>;
    abortLiveSyncTick(): void;
    resumeLiveSync(options?: { interaction?: boolean }): Promise<void> | undefined;
    restartLiveSyncTimer(): void;
    /** The same text for the same person with the same rights; null for a profile that names nobody. */
    liveResumeProfileKey(profile: SignedInProfile | null | undefined): string | null;

    /** The same text while the same person sees the same screen, city, date and choice (`selection` of the screen). */
    liveRouteScopeKey(): string;
  }
}
