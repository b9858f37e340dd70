// What «Финансы» shows beside the month: the owners' pay-ins and the debts.
import { liveSig } from "../../../lib/net/live-signature";
import { confirmedReadBoundary, sameReadObservation } from "../../../lib/net/read-boundary";
import { errorMessage } from "../../../lib/parse";
import type { DirectorData, FailedHistory } from "./data";
import { readDebts, readHistory } from "./finance-figures";
import { MOST_ATTEMPTS } from "./observation";
import { AUX_READS, isDebts, isHistory, NEEDS_REREAD } from "./replies";
import type { ReadScope } from "./scope";

function failedHistory(error = "История выплат требует повторной загрузки"): FailedHistory {
  return { ok: false, items: [], error };
}

/** `observeAgain` admits a fresh summary with the view's details, and answers whether it did. */
export function createFinanceReads(scope: ReadScope, observeAgain: () => Promise<boolean | undefined>) {
  const { data } = scope;
  let newestDebtsRead: object | undefined;

  function keepHistory(history: DirectorData["_dirbSettleHist"][string]): void {
    const hasChanged = liveSig(data._dirbSettleHist[scope.month()]) !== liveSig(history);
    data._dirbSettleHist[scope.month()] = history;
    if (hasChanged) scope.tell("partners");
  }

  /** Only right after the view's details were admitted: an older summary is another observation. */
  async function dirbLoadSettleHist(attempt = 1): Promise<void> {
    const canContinue = scope.captureDirectorRead();
    const [read] = await Promise.allSettled([scope.get(AUX_READS.settlementHistory(scope.month()), { canContinue })]);
    if (!canContinue()) return;
    if (read.status === "rejected") return keepHistory(failedHistory(errorMessage(read.reason)));
    const reply = read.value;
    if (isHistory(reply) && sameReadObservation(reply, data.dirSummary)) return keepHistory(readHistory(reply));
    // A check that arrived between the two reads is no failure of the history.
    const hasMissed = confirmedReadBoundary(reply) && confirmedReadBoundary(data.dirSummary);
    if (!hasMissed || attempt === MOST_ATTEMPTS) return keepHistory(failedHistory());
    const isCoherent = await observeAgain();
    if (isCoherent === undefined) return;
    scope.tell("status");
    scope.repaint({ quiet: true });
    return isCoherent ? dirbLoadSettleHist(attempt + 1) : keepHistory(failedHistory());
  }

  /** Replaces a read that is running, which may have left before a write. True when the ledgers were read. */
  async function loadDirDebts({ quiet = false } = {}): Promise<boolean> {
    const [read, isSameContext] = [{}, scope.host.capture()];
    const shown = () => liveSig([data.dirDebts, data.dirDebtsError]);
    newestDebtsRead = read;
    data.dirDebtsLoading = true;
    const [outcome] = await Promise.allSettled([scope.get(AUX_READS.debts())]);
    if (newestDebtsRead !== read) return false;
    // A denial has taken the mark off, with everything else.
    const isWanted = data.dirDebtsLoading && isSameContext();
    data.dirDebtsLoading = false;
    if (!isWanted) return false;
    const before = shown();
    const debts = outcome.status === "fulfilled" && isDebts(outcome.value) ? readDebts(outcome.value) : undefined;
    const failure = outcome.status === "rejected" ? errorMessage(outcome.reason, NEEDS_REREAD) : NEEDS_REREAD;
    data.dirDebts = debts ?? data.dirDebts;
    data.dirDebtsError = debts ? "" : failure;
    if (!quiet || (debts && shown() !== before)) scope.tell("debts");
    return debts !== undefined;
  }

  return { dirbLoadSettleHist, loadDirDebts, giveUpHistory: () => keepHistory(failedHistory()) };
}
