// The classic form of "today". The trainees and the last exits are optional: when their reads fail, nothing changes.
import type { Host } from "../../../contracts/host";
import type { PortalTab, PortalVisit } from "../../../contracts/portal";
import { warnOnFailure } from "../../../lib/async";
import { findElements } from "../../../lib/dom/elements";
import { globals } from "../../../lib/globals";
import { createRead } from "../../../lib/screen/read";
import { myUrl, onShiftMoneyChanged } from "../cabinet";
import { parseEarnings, parseMentees, parseStats, showBlock } from "../figures";
import { portalRange } from "../periods";
import { quickChecksHtml } from "../quick-sums";
import { createGear } from "./gear";
import { lastExitsHtml, menteesHtml, payHtml, rankHtml, takingsHtml } from "./markup";
import { listenForReceipts } from "./receipt-sounds";
import { createWeek } from "./week";

/**
 * The timers count whole minutes, so redrawing twice a minute keeps them at most about half a
 * minute behind.
 */
const MENTEE_TIMERS_EVERY_MS = 30_000;

/**
 * Each read paints its own part when it arrives, and the blocks cope with data that isn't there
 * yet. Earnings decide what the tab reports as fresh; the other reads only add to it.
 */
export function createDashboard(host: Host): PortalTab {
  const blocks = findElements({
    todayNotice: "element",
    todayCollect: "element",
    todayRank: "element",
    todayPay: "element",
    todayHistory: "element",
    todayMentees: "element",
    todayQuick: "element",
  });
  const failure = "Не удалось загрузить";
  // The raw reply is kept beside the parsed figures because readEarnings hands it to the receipt
  // listener.
  const earnings = createRead(host, {
    url: () => myUrl("/api/my/earnings-live"),
    parse: (reply) => ({ live: parseEarnings(reply), reply }),
    paint: renderToday,
    notice: () => blocks.todayNotice,
    failure,
  });
  const stats = createRead(host, {
    // The first seven characters of the business date are its month: "2025-03-14" gives "2025-03".
    url: () => myUrl("/api/my/stats", { ...portalRange(host.city.businessDate().slice(0, 7), "month") }),
    parse: parseStats,
    paint: renderToday,
    failure,
  });
  const mentees = createRead(host, {
    url: () => myUrl("/api/my/mentees-live"),
    parse: parseMentees,
    paint: renderMyMentees,
    failure,
  });
  const [week, gear] = [createWeek(host), createGear(host)];
  // Stays undefined until the tab is first opened, and afterwards holds the latest visit, even one
  // that has ended.
  let visit: PortalVisit | undefined;

  // Called after earnings, stats and sales alike, in whatever order they finish. Blocks that need
  // earnings stay without content until those arrive.
  function renderToday(): void {
    const live = earnings.data?.live;
    // A closed stock counts only if the earnings are of the current business day, so yesterday's
    // closing doesn't hide the quick checks today.
    const isClosed = host.state.myAddon?.stock_state === "closed" && live?.date === host.city.businessDate();
    showBlock(blocks.todayQuick, !isClosed && quickChecksHtml());
    showBlock(blocks.todayCollect, live && takingsHtml(live));
    showBlock(blocks.todayRank, live && rankHtml(live));
    showBlock(blocks.todayPay, live && payHtml(live, host.state.myAddon?.totals.commission_minor));
    showBlock(blocks.todayHistory, live && lastExitsHtml(stats.data));
  }

  function renderMyMentees(): void {
    // An empty list and a list not yet read both leave the block without content.
    showBlock(blocks.todayMentees, mentees.data?.length ? menteesHtml(mentees.data) : undefined);
  }

  // The listener is created before the read, so isLive tells whether earnings were known
  // beforehand; afterwards a first load would look the same as an update. It hears the reply if
  // fresh, undefined on a failure, and nothing if the read brought neither.
  async function readEarnings(read: () => Promise<boolean>): Promise<boolean> {
    const receipts = listenForReceipts({ isLive: earnings.data !== undefined });
    const isFresh = await read();
    if (isFresh || earnings.status.failure) receipts.heard(isFresh ? earnings.data?.reply : undefined);
    return isFresh;
  }

  /** The pay card holds the commission, so it follows the sales. */
  async function readSales(): Promise<void> {
    await globals.loadMyAddonSales();
    renderToday();
  }

  function askOtherAreas(): void {
    warnOnFailure("[today] the progress card failed", () => globals.loadGamifProfile());
    warnOnFailure("[today] the tasks failed", () => globals.loadMyTasksBlock?.());
  }

  // A change of money before the first visit or after it was aborted is ignored, as the next
  // opening loads everything anyway.
  onShiftMoneyChanged(host, () => {
    if (!visit || visit.signal.aborted) return;
    return Promise.all([readEarnings(earnings.reload), readSales(), week.reload()]);
  });

  return {
    open(next) {
      visit = next;
      renderToday();
      // The interval belongs to this visit and is cleared by its abort; otherwise every opening
      // would leave one more running.
      const timers = setInterval(renderMyMentees, MENTEE_TIMERS_EVERY_MS);
      next.signal.addEventListener("abort", () => clearInterval(timers));
      askOtherAreas();
      const optional = [stats, mentees, gear, week].map((read) => read.load(next));
      return Promise.all([readEarnings(() => earnings.load(next)), readSales(), ...optional]);
    },
    async refresh(context) {
      askOtherAreas();
      // Gear is left out here, though open loads it, so a refresh does not reread the camera form.
      const optional = [stats, mentees, week].map((read) => read.refresh(context));
      // Only the first result, that of the earnings, becomes the answer, but it is given after all
      // the reads have settled successfully.
      const [isFresh] = await Promise.all([readEarnings(() => earnings.refresh(context)), readSales(), ...optional]);
      return isFresh;
    },
  };
}
