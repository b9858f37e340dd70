// The month's own read: the summary first and alone, then the details of the view on display.
import type { DirectorSummary } from "../../../contracts/director";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { LiveReloadContext } from "../../../contracts/live";
import { isSavedRead } from "../../../lib/net/read-boundary";
import { errorMessage } from "../../../lib/parse";
import { admitObservation, admitSummary, observe, readSummary } from "./observation";
import type { ReadScope } from "./scope";
import type { Transfers } from "./transfers";

interface LoadOptions {
  canContinue?: StillCurrent;
  /** The live refresh: no toast, and one repaint at the end if anything changed. */
  quiet?: boolean;
}

type RenewOptions = Pick<Partial<LiveReloadContext>, "canContinue" | "currentSince">;

/** True once the server's present figures are on screen, which a saved copy never are. */
type Result = Promise<boolean>;

interface Turn {
  quiet: boolean;
  signal: AbortSignal;
  isCurrent: StillCurrent;
}

/** Starts what the view on display shows beside the month. `isCoherent`: its details were admitted. */
export type FollowUp = (after: { quiet: boolean; isCoherent: boolean }) => void;

export function createMonthRead(scope: ReadScope, transfers: Transfers, followUp: FollowUp) {
  const { data, host } = scope;
  let running: (Turn & { stop: AbortController; result: Result }) | undefined;
  /** What the last read has brought whole, and when it left. */
  let confirmed: { revision: number; month: string; view: string; leftAt: number } | undefined;

  function confirm(leftAt: number): void {
    confirmed = { revision: data._directorDataRevision, month: scope.month(), view: scope.view(), leftAt };
  }

  function forgetOtherMonth(): void {
    if (!data.dirSummary || scope.summary()) return;
    const figures = { dirSummary: null, dirExpenses: null, dirMoney: null, _dirPayrollMonth: "", _dirLastUpdatedAt: 0 };
    Object.assign(data, figures, { _directorDetailMonths: {}, _directorSupplementErrors: {} });
  }

  function finish(quiet: boolean): void {
    data.dirLoading = false;
    scope.tell("status");
    scope.repaint({ quiet });
  }

  async function readDetails({ signal, isCurrent }: Turn, summary: DirectorSummary): Promise<boolean> {
    const options = { signal, canContinue: isCurrent };
    if (scope.view() === "transfers") return transfers.confirm(summary, options);
    const observation = await observe(scope, options, summary);
    if (!isCurrent()) return false;
    if (admitObservation(scope, observation)) return true;
    admitSummary(scope, summary);
    // Without a network the badge has more to say: that this is a copy, and from when.
    if (!isSavedRead(summary)) data._dirRefreshError = "Детали не обновлены";
    return false;
  }

  async function readMonth(turn: Turn): Result {
    const { quiet, signal, isCurrent } = turn;
    let wipesIfDenied = scope.watchForDenial();
    const leftAt = performance.now();
    try {
      const first = await readSummary(scope, { signal, canContinue: isCurrent, retryFinancialRead: true });
      if (!isCurrent()) return false;
      // A quiet read leaves all in place until its details are there, so that nothing blinks and nothing is half new.
      if (!quiet) {
        Object.assign(data, { dirPrevSummary: new Map(), _dirbSettleHist: {}, _dirbDayFin: {} });
        admitSummary(scope, first);
        wipesIfDenied = scope.watchForDenial();
        scope.tell("status");
        scope.repaint({ revalidate: true });
      }
      const isCoherent = await readDetails(turn, first);
      const summary = scope.summary();
      if (!isCurrent() || !summary) return false;
      scope.tell("month");
      finish(quiet);
      followUp({ quiet, isCoherent });
      if (!isCoherent || isSavedRead(summary)) return false;
      confirm(leftAt);
      return true;
    } catch (error) {
      const wasCurrent = isCurrent();
      wipesIfDenied(error);
      if (!wasCurrent) return false;
      data.dirError = data._dirRefreshError = errorMessage(error, "Ошибка");
      finish(quiet);
      if (!quiet) host.toast(`Дир-сводная недоступна: ${data.dirError}`, "error");
      return false;
    }
  }

  function cancelDirMonthlyRead(): void {
    if (!running) return;
    running.stop.abort();
    running = undefined;
    data.dirLoading = false;
    scope.tell("status");
  }

  function start({ canContinue = () => true, quiet = false }: LoadOptions): Result {
    const stop = new AbortController();
    const isCurrent = scope.captureDirectorRead({
      projection: false,
      canContinue: () => !stop.signal.aborted && canContinue(),
    });
    if (!isCurrent()) return Promise.resolve(false);
    const [month, view, { dirError, _dirRefreshError }] = [scope.month(), scope.view(), data];

    function end(isConfirmed: boolean): boolean | Result {
      if (running?.stop !== stop) return isConfirmed;
      running = undefined;
      if (!data.dirLoading) return isConfirmed;
      // Abandoned: nothing has mended an earlier failure, and nobody else would free the month buttons.
      Object.assign(data, { dirLoading: false, dirError, _dirRefreshError });
      scope.tell("status");
      if (view === "transfers") scope.tell("transfers");
      // With all else the same, it was the profile that was renewed meanwhile.
      const isStillWanted = host.state.route === "dir" && scope.month() === month && scope.view() === view;
      return !quiet && isStillWanted && canContinue() ? start({ canContinue }) : false;
    }

    running?.stop.abort();
    forgetOtherMonth();
    Object.assign(data, { dirLoading: true, dirError: "", _dirRefreshError: "" });
    const turn = { quiet, signal: stop.signal, isCurrent };
    const result = readMonth(turn).then(end);
    running = { ...turn, stop, result };
    scope.tell("status");
    if (!quiet) scope.repaint({ revalidate: true });
    return result;
  }

  /**
   * Forced after a write: a request that left before it cannot show it. Never rejects. False also means that a newer
   * read took over; `_dirRefreshError` tells a failure.
   */
  function loadDir(force = false, options: LoadOptions = {}): Result {
    if (options.canContinue?.() === false) return Promise.resolve(false);
    if (scope.view() === "today") {
      cancelDirMonthlyRead();
      forgetOtherMonth();
      if (!options.quiet) scope.repaint({ revalidate: true });
      return Promise.resolve(false);
    }
    // The live refresh never overtakes a person's own read, and a person never waits on one that typing could end.
    if (running?.isCurrent() && !running.quiet && (!force || options.quiet)) return running.result;
    if (force) scope.supersedeAll();
    return start(options);
  }

  function isKnownSince(moment = Number.POSITIVE_INFINITY): boolean {
    const isMonth = confirmed?.revision === data._directorDataRevision && confirmed.month === scope.month();
    // «Города» has nothing beside the summary, which every view brings.
    const isShown = isMonth && ["cities", confirmed?.view].includes(scope.view());
    return isShown && !running && !data._dirRefreshError && (confirmed?.leftAt ?? 0) > moment;
  }

  /** For the live refresh. A person's own read may have left before the change that has to be shown. */
  async function renew({ canContinue = () => true, currentSince }: RenewOptions): Promise<boolean> {
    if (running?.isCurrent() && !running.quiet) await running.result;
    return isKnownSince(currentSince) || loadDir(true, { canContinue, quiet: true });
  }

  return { loadDir, renew, confirm, cancelDirMonthlyRead, isRunning: () => running !== undefined };
}

export type MonthRead = ReturnType<typeof createMonthRead>;
