import type { LiveRefresh } from "../live";

declare global {
  interface Globals {
    liveRefresh: LiveRefresh;
    resumeLiveSync(): Promise<void> | undefined;

    /** The same text while the same person sees the same screen, city, date and choice (`selection` of the screen). */
    liveRouteScopeKey(): string;
    /** The same, and another one after every route change. */
    screenOfRead(): string;
  }
}
