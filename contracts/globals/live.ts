import type { LiveRefresh } from "../live";

declare global {
  interface Globals {
    liveRefresh: LiveRefresh;
    resumeLiveSync(): Promise<void> | undefined;
    /** Asks the server now whether the same person is still signed in with the same rights, as far as the page can ask. */
    confirmSignIn?(): Promise<boolean>;

    /** The same text while the same person sees the same screen, city, date and choice (`selection` of the screen). */
    liveRouteScopeKey(): string;
    /** `liveRouteScopeKey`, and another one after every route change. */
    screenOfRead(): string;
  }
}
