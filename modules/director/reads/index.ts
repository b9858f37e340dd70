/**
 * All reads of the director's board. They alone decide which reply is shown, and they fetch whatever the view on
 * display needs; a panel only paints from `data` and listens.
 *
 *   const reads = createDirectorReads(host);
 *   reads.on("board", paint);
 *   return { open: () => reads.loadDir(), reload: reads.refreshDirLive, close: reads.leave };
 *
 * Set `choice.month`, then `loadDir()`; set `choice.view`, then `loadDirViewData()`; after a write, `loadDir(true)`.
 */
import type { DirectorPartner } from "../../../contracts/director";
import { createAnalyticsReads } from "./analytics-reads";
import type { DirectorData } from "./data";
import { createDayFinance } from "./day-finance";
import { createEarlierMonths } from "./earlier-months";
import { createFinanceReads } from "./finance-reads";
import { createLiveReload } from "./live";
import { createMonthRead, type FollowUp } from "./month-read";
import { createReadScope, type ReadsHost } from "./scope";
import { readStatusOf } from "./status";
import { createTransfers } from "./transfers";
import { createViewRead } from "./view-read";

export function createDirectorReads(host: ReadsHost) {
  const scope = createReadScope(host);
  const data: Readonly<DirectorData> = scope.data;

  const followUp: FollowUp = ({ quiet, isCoherent }) => {
    const view = scope.view();
    if (view === "summary") {
      void earlier.ensureDirPrev(quiet);
      // The day list was not repainted if the totals stood still, yet its drawers may have lost their entries.
      const emptied = data.dirSummary?.days.filter(({ date }) => quiet && !data._dirbDayFin[date]) ?? [];
      for (const { date } of emptied) scope.tell("drawer", date);
    } else if (view === "analytics") {
      void analytics.loadAdRoi(quiet);
      void analytics.loadDirectorAudits({ quiet });
      void earlier.ensureDirHistory();
    } else if (view === "finance") {
      if (isCoherent) void finance.dirbLoadSettleHist();
      else finance.giveUpHistory();
      void finance.loadDirDebts({ quiet });
    } else if (view === "transfers" && quiet) {
      scope.tell("transfers");
    }
  };

  const transfers = createTransfers(scope);
  const monthRead = createMonthRead(scope, transfers, followUp);
  const viewRead = createViewRead(scope, monthRead, followUp);
  const earlier = createEarlierMonths(scope);
  const analytics = createAnalyticsReads(scope);
  const finance = createFinanceReads(scope, viewRead.observeAgain);

  return {
    data,
    choice: scope.choice,
    month: scope.month,
    view: scope.view,
    on: scope.on,
    status: () => readStatusOf(data, scope.view(), scope.month()),
    syncDirReadStatus: () => scope.tell("status"),
    dirPartners: (): DirectorPartner[] => data.dirSummary?.split.partners ?? [],

    loadDir: monthRead.loadDir,
    loadDirViewData: viewRead.loadDirViewData,
    refreshDirLive: createLiveReload(scope, monthRead),
    leave: monthRead.cancelDirMonthlyRead,

    dirPrevSummaryFor: earlier.dirPrevSummaryFor,
    dirbFetchDayFin: createDayFinance(scope).dirbFetchDayFin,
    loadDirectorAudits: analytics.loadDirectorAudits,
    loadDirDebts: finance.loadDirDebts,
    isTransfersConfirmed: transfers.isTransfersConfirmed,
    areAmountsCurrent: transfers.areAmountsCurrent,
  };
}

export type DirectorReads = ReturnType<typeof createDirectorReads>;
