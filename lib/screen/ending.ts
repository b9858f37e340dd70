import type { Host } from "../../contracts/host";
import { AT_ONCE_MS, hasWaited, noteWaited } from "../net/waited-writes";
import { endingOf } from "./answer";

export interface EndingTexts {
  /** Once the server has confirmed it. Nothing for a screen that says so itself. */
  done?: string;
  waits: string;
}

/** For a screen that follows the write: what came late is told by the outbox. */
export function tellDone(host: Pick<Host, "toast">, key: string, text: string): void {
  if (!hasWaited(key)) host.toast(text, "success");
}

/** Says how a write ends that goes through the outbox also online. A refusal is told by whoever follows it. */
export async function tellEnding(
  host: Pick<Host, "toast" | "signal">,
  key: string,
  { done, waits }: EndingTexts,
): Promise<void> {
  const ending = navigator.onLine ? await endingOf(host, key, AT_ONCE_MS) : undefined;
  if (ending && !hasWaited(key)) {
    // On a good line it has left the device before anybody could look.
    const hasArrived = ending.state === "confirmed" || (ending.state === "removed" && ending.isUnknown);
    if (hasArrived && done) host.toast(done, "success");
  } else if (!ending) {
    noteWaited(key);
    host.toast(waits, "warn");
  }
}
