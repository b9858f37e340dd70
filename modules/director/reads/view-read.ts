// A switch of the view over a month that is already on screen: a fresh summary is shown only with its details.
import { isSavedRead } from "../../../lib/net/read-boundary";
import type { FollowUp, MonthRead } from "./month-read";
import { admitObservation, observe } from "./observation";
import { createJoiner, type ReadScope } from "./scope";

export function createViewRead(scope: ReadScope, monthRead: MonthRead, followUp: FollowUp) {
  const { data } = scope;
  const joined = createJoiner<boolean>();
  let newestPayrollRead: object | undefined;

  /** Reads summary and details anew, and admits them. Nothing once the read is no longer wanted. */
  async function observeAgain(isCurrent = scope.captureDirectorRead()): Promise<boolean | undefined> {
    const wipesIfDenied = scope.watchForDenial();
    const leftAt = performance.now();
    const observation = await observe(scope, { canContinue: isCurrent }).catch((error) => void wipesIfDenied(error));
    if (!observation || !isCurrent()) return undefined;
    const isCoherent = admitObservation(scope, observation);
    // «Зарплаты» tells its own failure, which must not follow the person to the other views; a copy says it is one.
    const isTold = scope.view() === "payroll" || isSavedRead(data.dirSummary);
    if (!isCoherent && !isTold) data._dirRefreshError = "Детали не обновлены";
    if (isCoherent && !isSavedRead(data.dirSummary)) monthRead.confirm(leftAt);
    return isCoherent;
  }

  function showPayrollLoading(isLoading: boolean): void {
    data.dirPayrollLoading = isLoading;
    scope.tell("status");
  }

  async function readView(isCurrent: () => boolean): Promise<boolean> {
    const read = {};
    if (scope.view() === "payroll") {
      newestPayrollRead = read;
      delete data._directorSupplementErrors.payroll;
      showPayrollLoading(true);
    }
    const isCoherent = await observeAgain(isCurrent);
    if (newestPayrollRead === read) showPayrollLoading(false);
    if (isCoherent === undefined) return false;
    scope.tell("status");
    scope.repaint();
    followUp({ quiet: false, isCoherent });
    return isCoherent;
  }

  /** For the view that is chosen now. True once it has what it shows; never rejects. */
  async function loadDirViewData(): Promise<boolean> {
    const [month, view] = [scope.month(), scope.view()];
    if (view === "finance" && data._dirbSettleHist[month]?.ok === false) {
      delete data._dirbSettleHist[month];
      scope.tell("partners");
    }
    // A month read that this switch has ended may have followed a write; marks are read only under a fresh summary.
    const needsMonth = !scope.summary() || monthRead.isRunning() || view === "today" || view === "transfers";
    if (needsMonth || (view === "cities" && data._dirRefreshError)) return monthRead.loadDir();
    scope.tell("status");
    if (view === "cities") return true;
    const isCurrent = scope.captureDirectorRead();
    return joined(`${month}:${view}`, isCurrent, () => readView(isCurrent));
  }

  return { loadDirViewData, observeAgain };
}
