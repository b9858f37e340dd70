import type { Host } from "../../../contracts/host";

/** Until the server or the outbox has it, a photo taken for a receipt exists only in this page. */
export function askBeforeUnload({ signal }: Host, wouldLose: () => boolean): void {
  addEventListener("beforeunload", (event) => wouldLose() && event.preventDefault(), { signal });
}
