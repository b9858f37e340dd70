import type { Host } from "../../contracts/host";
import type { AppState } from "../../contracts/state";

export interface UnloadHost extends Pick<Host, "signal"> {
  state: Pick<AppState, "bootHalted">;
}

/** For what exists only in this page: closing or reloading it is asked about first, unless the account has changed. */
export function askBeforeUnload({ state, signal }: UnloadHost, wouldLose: () => boolean): void {
  addEventListener("beforeunload", (event) => !state.bootHalted && wouldLose() && event.preventDefault(), { signal });
}
