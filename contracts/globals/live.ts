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

    /** The city whose change cursor matters to the route; empty for the whole network's. */
    liveRouteCity(route: string): string;
    /** Names the exact data that the route shows. */
    liveRouteScopeKey(route: string): string;
  }
}
