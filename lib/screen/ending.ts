import type { Host } from "../../contracts/host";
import { AT_ONCE_MS, hasWaited, noteWaited } from "../net/waited-writes";
import { endingOf } from "./answer";

interface EndingTexts {
  /** Once the server has confirmed it. Nothing for a screen that says so itself. */
  done?: string;
  waits: string;
}

/** For a screen that follows the write: what came late is told by the outbox. */
export function tellDone(host: Pick<Host, "toast">, key: string, text: string): void {
  if (!hasWaited(key)) host.toast(text, "success");
}

/**
 * Says how a write ends that goes through the outbox also online, or several of one press. A refusal is told by whoever
 * follows it; then the press is not "done".
 */
export async function tellEnding(
  host: Pick<Host, "toast" | "signal">,
  keys: string | readonly string[],
  { done, waits }: EndingTexts,
): Promise<void> {
  const writes = await Promise.all(
    [keys].flat().map(async (key) => ({
      key,
      ending: navigator.onLine && !hasWaited(key) ? await endingOf(host, key, AT_ONCE_MS) : undefined,
    })),
  );
  const late = writes.filter(({ ending }) => !ending);
  for (const { key } of late) noteWaited(key);
  if (late.length) return host.toast(waits, "warn");
  // On a good line it has left the device before anybody could look.
  const hasArrived = writes.every(
    ({ ending }) => ending?.state === "confirmed" || (ending?.state === "removed" && ending.isUnknown),
  );
  if (done && hasArrived && !writes.some(({ key }) => hasWaited(key))) host.toast(done, "success");
}
