/** An expense was changed on another screen or in another tab: the month is read again, once for a burst of changes. */
import { sleep } from "../../../lib/async";
import { onExpenseNotice } from "../../../lib/net/expense-notice";
import { asRecords, asText } from "../../../lib/parse";
import type { Summary } from "../context";

const GATHER_MS = 80;

export function createExpenseSync(summary: Summary, onInvalidated: () => void) {
  const { host } = summary;
  let isAwaited = false;
  /** No read has begun since the last change. */
  let isOwed = false;
  let isRunning = false;

  async function readWhileOwed(): Promise<void> {
    isRunning = true;
    while (isOwed) {
      await sleep(GATHER_MS);
      if (!isOwed || host.signal.aborted) break;
      // A quiet read joins a load that is under way, and that one may have left before the change.
      isOwed = summary.isOpen() && summary.status().loading === "load";
      await summary.refresh();
    }
    isRunning = false;
  }

  function onNotice({ scopes }: Record<string, unknown>): void {
    const cities = new Set(
      asRecords(scopes).flatMap(({ city, month }) => (month === summary.month() ? asText(city) : [])),
    );
    const touchesShown = summary.isOpen() && cities.delete(host.city.code());
    for (const city of cities) summary.forget(city);
    if (!touchesShown) return;
    isAwaited = true;
    isOwed = true;
    onInvalidated();
    if (!isRunning) void readWhileOwed();
  }

  onExpenseNotice(onNotice, host.signal);

  return {
    /** The figures on screen are older than a change, so no lines may stand beside them. */
    isAwaited: () => isAwaited,
    /** A read of the month has ended with figures on screen. */
    settle(): void {
      if (!isOwed && !summary.isSaved() && !summary.status().failure) isAwaited = false;
    },
    reset(): void {
      isAwaited = false;
      isOwed = false;
    },
  };
}
