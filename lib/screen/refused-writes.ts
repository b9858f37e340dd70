// What becomes of a write that the server has refused. All rules stand in `modules/offline/outbox/README.md`.
import type { Host } from "../../contracts/host";
import type { OutboxEntry } from "../../contracts/outbox";

/** Where the person has to decide in the list of what was not sent. */
export const TAKE_OUT_REFUSED = "Нажми плашку «Не отправлено» и убери отклонённое предложение.";

type Meant = (entry: OutboxEntry) => boolean;

/**
 * The person saves or decides anew, which takes the place of the refused writes that are meant. Of what waits behind them goes
 * what the new one says again; all the rest is sent.
 */
export async function replaceRefused(isMeant: Meant, isSaidAgain = isMeant): Promise<void> {
  const outbox = globalThis.TarkelPWA;
  const entries = (await outbox?.queuedEntries()) ?? [];
  for (const entry of entries)
    if (entry.status === "failed" && isMeant(entry)) await outbox?.discardWithFollowers(entry, isSaidAgain);
}

const TOGETHER_MS = 4000;
const told = new WeakMap<Host["toast"], { at: number; reasons: Map<string, Set<string>> }>();

/**
 * What waited in one line is refused for one colleague's change, within moments. Each message would cover the one before it, so it
 * says that again: each reason once, behind all that it has stopped.
 */
export function tellRefused({ toast }: Pick<Host, "toast">, reason: string, what = ""): void {
  const before = told.get(toast);
  const at = performance.now();
  const reasons = before && at - before.at < TOGETHER_MS ? before.reasons : new Map<string, Set<string>>();
  reasons.set(reason, (reasons.get(reason) ?? new Set()).add(what));
  told.set(toast, { at, reasons });
  const lines = [...reasons].map(([text, names]) => [[...names].filter(Boolean).join(", "), text]);
  toast(lines.map((line) => line.filter(Boolean).join(":\n")).join("\n"), "error");
}
