// The months before the one on display, for comparisons and trends.
import type { DirectorSummary } from "../../../contracts/director";
import { addMonthsIso } from "../../../lib/domain/calendar";
import { liveSig } from "../../../lib/net/live-signature";
import { MAIN_READS, summaryOf } from "./replies";
import { createJoiner, type ReadScope } from "./scope";

export function createEarlierMonths(scope: ReadScope) {
  const { data } = scope;
  const joined = createJoiner<boolean>();

  /** True when what is kept of the month has changed. */
  function readPreviousSummary(month: string, canContinue: () => boolean): Promise<boolean> {
    return joined(month, canContinue, async () => {
      const summary = await scope
        .get(MAIN_READS.summary(month), { canContinue, retryFinancialRead: true })
        .then((reply) => summaryOf(reply, month, data.dirSummary?.split.partners))
        .catch(() => null);
      if (!canContinue()) return false;
      const hasChanged = liveSig(data.dirPrevSummary.get(month)) !== liveSig(summary);
      data.dirPrevSummary.set(month, summary);
      return hasChanged;
    });
  }

  /** The month before the given one; null while it is not read, and when its read failed. */
  function dirPrevSummaryFor(month = scope.month()): DirectorSummary | null {
    return data.dirPrevSummary.get(addMonthsIso(month, -1)) ?? null;
  }

  async function ensureDirPrev(quiet = false): Promise<void> {
    const hasChanged = await readPreviousSummary(addMonthsIso(scope.month(), -1), scope.captureDirectorRead());
    if (hasChanged) scope.repaint({ quiet, always: true });
  }

  /** Newest first, and one after the other: each is as much work for the server as the month on display. */
  async function ensureDirHistory(count = 5): Promise<void> {
    const [shown, isCurrent] = [scope.month(), scope.captureDirectorRead()];
    for (let back = 1; back <= count && isCurrent(); back++) {
      const month = addMonthsIso(shown, -back);
      if (await readPreviousSummary(month, isCurrent)) scope.tell("history", month);
    }
  }

  return { dirPrevSummaryFor, ensureDirPrev, ensureDirHistory };
}
