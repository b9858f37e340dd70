// The dashboard, My Day and the live board: by hand, and by the live refresh.
import type { Host } from "../../contracts/host";
import type { LiveReloadContext } from "../../contracts/live";
import { createRead, type Read, type ReadOptions } from "../../lib/screen/read";
import type { Home } from "./context";
import {
  dashboardUrl,
  LIVE_BOARD_MISSING,
  liveBoardUrl,
  myDayUrl,
  parseDashboard,
  parseLiveBoard,
  parseMyDay,
} from "./replies";

interface ReadListeners {
  /** The data or the status of the dashboard or of My Day. */
  dayChanged(isQuiet: boolean): void;
  liveChanged(): void;
  dashboardAsked(force: boolean): void;
  dashboardLoaded(force: boolean): void;
  figuresChanged(): void;
}

type Stay = { signal: AbortSignal };

export function createHomeReads(
  host: Host,
  { date, isPicked }: Pick<Home, "date" | "isPicked">,
  listeners: ReadListeners,
) {
  const ago = () => (isPicked() ? undefined : "0");
  let hasNewFigures = false;

  function dayRead<Data>(options: Omit<ReadOptions<Data>, "paint">) {
    let isQuiet = false;
    /** A load by hand has failed, and whatever brings the figures after all shows them as it would have. */
    let isOwed = false;
    const read: Read<Data> = createRead(host, {
      ...options,
      // A status follows every change of the data, and the page is painted then.
      paint() {
        hasNewFigures ||= isQuiet;
      },
      onStatus({ loading, failure }) {
        if (loading) [isQuiet, isOwed] = [loading === "quiet", failure?.mode === "load"];
      },
      onNews: () => listeners.dayChanged(isQuiet && !isOwed && read.status.hasData),
    });
    return read;
  }

  const dashboard = dayRead({
    url: () => dashboardUrl(date(), ago()),
    parse: (reply) => parseDashboard(reply, date(), host.state.cities),
    failure: "Ошибка",
    limitMs: 20_000,
    timeoutText: "Главная не ответила за 20 секунд. Повтори загрузку.",
  });
  const myDay = dayRead({
    url: () => myDayUrl(date(), ago()),
    bare: true,
    parse: (reply) => parseMyDay(reply, date(), host.state.cities),
    failure: "Ошибка",
  });
  const liveBoard = createRead(host, {
    url: () => liveBoardUrl(host.state),
    parse: parseLiveBoard,
    onNews: listeners.liveChanged,
    failure: LIVE_BOARD_MISSING,
    bare: true,
  });

  async function loadDashboard(stay: Stay, force: boolean): Promise<void> {
    const asked = date();
    await (force ? dashboard.reload(stay) : dashboard.load(stay));
    const { failure, hasData, loading } = dashboard.status;
    if (stay.signal.aborted || asked !== date() || loading === "load") return;
    if (!failure && hasData) listeners.dashboardLoaded(force);
  }

  async function refreshDay(context: LiveReloadContext): Promise<boolean> {
    const isOwed = dashboard.status.failure?.mode === "load";
    const results = await Promise.all([dashboard.refresh(context), myDay.refresh(context)]);
    if (isOwed && dashboard.data && !dashboard.status.failure) listeners.dashboardLoaded(false);
    else if (hasNewFigures) listeners.figuresChanged();
    hasNewFigures = false;
    return results.every(Boolean);
  }

  return {
    dashboard,
    myDay,
    liveBoard,
    /** `force` does not wait for a request that is under way. */
    load(stay: Stay, { force = false, withDashboard = true } = {}): Promise<unknown> {
      if (!withDashboard) dashboard.belongTo(stay);
      const others = [myDay, liveBoard].map((read) => (force ? read.reload(stay) : read.load(stay)));
      const loaded = Promise.all([withDashboard && loadDashboard(stay, force), ...others]);
      if (withDashboard) listeners.dashboardAsked(force);
      return loaded;
    },
    /** True only when all of it is fresh from the server. */
    async refresh(context: LiveReloadContext): Promise<boolean> {
      const results = await Promise.all([refreshDay(context), !liveBoardUrl(host.state) || liveBoard.refresh(context)]);
      return results.every(Boolean);
    },
  };
}
