import type { Bridge } from "../../contracts/bridge";
import type { LiveFields } from "../../contracts/live";

export const LIVE_CALLS = ["state", "fetchWithTimeout", "readJsonSafe", "showToast", "liveRouteScopeKey"] as const;

export const LIVE_FIELDS = [
  "liveSyncQuiet",
  "liveRouteSettlingUntil",
  "routeRenderEpoch",
  "lastLiveEditAt",
  "liveEditGeneration",
  "liveResumeHiddenAt",
  "liveTickAbortController",
  "liveResumeAuthRequired",
] as const;

/** The controller as the live refresh sees it. The fields are the controller's own: never copy this record. */
export interface LiveDeps
  extends Bridge<(typeof LIVE_CALLS)[number]>,
    LiveFields,
    Pick<Globals, "liveSyncQuiet" | "liveRouteSettlingUntil" | "routeRenderEpoch"> {
  fetch(url: string, init: RequestInit): Promise<Response>;
  tickCallback(): unknown;
  leaveForLogin(): void;
  reloadPage(): void;
}
