// What becomes of a write that the server has refused. All rules stand in `modules/offline/outbox/README.md`.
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
