import type { Host } from "../../contracts/host";

/** For what exists only in this page: closing or reloading it is asked about first, unless the account has changed. */
export function askBeforeUnload({ state, signal }: Pick<Host, "state" | "signal">, wouldLose: () => boolean): void {
  addEventListener("beforeunload", (event) => !state.bootHalted && wouldLose() && event.preventDefault(), { signal });
}
