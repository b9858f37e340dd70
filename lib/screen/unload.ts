import type { Host } from "../../contracts/host";
import type { AppState } from "../../contracts/state";
import { isAccountChanging } from "../net/account-change";

export interface UnloadHost extends Pick<Host, "signal"> {
  state: Pick<AppState, "bootHalted">;
}

/**
 * For what exists only in this page: closing or reloading it is asked about first. Once the account changes hands there is
 * no way back to it.
 */
export function askBeforeUnload({ state, signal }: UnloadHost, wouldLose: () => boolean): void {
  const isAsked = () => !state.bootHalted && !isAccountChanging() && wouldLose();
  addEventListener("beforeunload", (event) => isAsked() && event.preventDefault(), { signal });
}
