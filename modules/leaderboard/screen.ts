// «Топ фотографов»: one read, shown as the board or as the classic table with its rail.
import type { LiveReloadContext } from "../../contracts/live";
import type { Visit } from "../../contracts/screen";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { paintAround } from "../../lib/dom/paint-around";
import { patch } from "../../lib/dom/patch";
import { globals } from "../../lib/globals";
import { withQuery } from "../../lib/net/api";
import { bindActions } from "../../lib/screen/actions";
import { createLongList } from "../../lib/screen/long-list";
import { bindLook } from "../../lib/screen/look/keyboard";
import { createPresentation } from "../../lib/screen/look/presentation";
import { registerRail } from "../../lib/screen/rail-blocks";
import { createRead } from "../../lib/screen/read";
import { createBoard } from "./board";
import { createClassic } from "./classic";
import { createDrawer } from "./drawer";
import { apartHtml, type Filter, filtersHtml, NO_FILTER, nobodyHtml } from "./filters";
import { createManagers } from "./managers";
import { lbCityTitle, moneyIn } from "./pieces";
import { LEADERBOARD_BLOCKS, type RailView } from "./rail";
import { lbbMetricKey, type Metric } from "./ranking";
import { parseLeaderboard } from "./reply";
import { createTower } from "./tower";

/**
 * The same limit is spelled out in firstReads below, so the two have to change together.
 */
const MOST_ROWS = "500";

export default defineScreen({
  routes: ["leaderboard"],
  firstReads: [
    "/api/gamification/leaderboard?period=month&limit=500",
    "/api/gamification/managers?period=month",
    "/api/work-day/duels/tower?scope=city&city={city}",
  ],
  mount(host) {
    const { leaderboardPage: page, ...elements } = findElements({
      leaderboardPage: "element",
      lbFilters: "element",
      lbStatus: "element",
      lbEditor: "element",
      lbSwitch: "element",
      lbNotice: "element",
      lbApart: "element",
      lbEmpty: "element",
      lbBetaBoard: "element",
      lbbManagers: "element",
      lbClassic: "element",
    });
    const presentation = createPresentation({ screen: "leaderboard" });
    // The filter is replaced and never changed in place. The reads get functions rather than
    // values, so each request sees the filter of that moment.
    let filter: Filter = NO_FILTER;
    const period = () => filter.period;
    let metric: Metric = "revenue";
    // The key of the one row that is open on the board; empty when none is.
    let openKey = "";
    // Set by open and handed to the loads, so that they belong to the current visit.
    let stay: Visit | undefined;

    // repaint is a hoisted declaration and can be passed on here, but it reads ranking, so it must
    // not be called before that constant is set further down.
    const list = createLongList(page, repaint, host.signal);
    const [renderBoard, renderClassic] = [createBoard(list), createClassic(list)];
    const managers = createManagers(host, period);
    // With no city in the filter the tower takes the host's current one, since its request carries
    // a city in either case.
    const tower = createTower(host, () => filter.city || host.city.code());
    const drawer = createDrawer(host, period);
    const ranking = createRead(host, {
      url() {
        // An empty city is left out of the query altogether, which is how all cities are asked
        // for.
        const { city } = filter;
        return withQuery("/api/gamification/leaderboard", {
          period: period(),
          limit: MOST_ROWS,
          ...(city && { city }),
        });
      },
      parse: parseLeaderboard,
      // Without a reply the shared state is left as it was, and the screen is still repainted.
      paint(reply) {
        if (reply) {
          const money = moneyIn(reply.currencyCode);
          host.state.leaderboardMemes = reply.leaderboardMemes;
          // Amounts are stored as finished text in the reply's currency, so a reader of this state
          // needs no currency of its own.
          host.state.leaderboardTop = reply.rows
            .slice(0, 5)
            .map((row) => ({ name: row.employee, takings: money(row.revenue) }));
        }
        repaint();
      },
      onStatus: paintBar,
      notice: () => elements.lbNotice,
      skeletonLines: 5,
      failure: "Не удалось загрузить рейтинг",
    });

    // Undefined until there is a reply. Both the rail and repaint build their view here, so they
    // show the same reply, currency and city.
    function currentView(): RailView | undefined {
      const reply = ranking.data;
      const cityTitle = (code: string) => lbCityTitle(host, code);
      return reply && { reply, money: moneyIn(reply.currencyCode), cityTitle, city: filter.city };
    }

    function paintBar(): void {
      const isBoard = presentation.isBoard();
      // Waiting comes first. Otherwise the classic table gets its caption, and on the board the
      // value is false, which leaves the line blank.
      const status = ranking.status.isWaitedFor
        ? "Загружаю рейтинг…"
        : !isBoard && "Рейтинг по сбору · бейджи, уровни и стрики";
      patch(elements.lbEmpty, nobodyHtml(filter));
      // Passing no metric is how the filters learn that the classic table is on, which has no
      // metric to choose.
      patch(elements.lbFilters, filtersHtml(filter, host.state.cities, isBoard ? metric : undefined));
      patch(elements.lbStatus, html`${status}`);
      patch(elements.lbSwitch, presentation.html());
      elements.lbEditor.toggleAttribute("hidden", isBoard);
    }

    function repaint(): void {
      // There are three cases: no reply yet, a reply without rows, and rows. Only the second shows
      // the empty message, and only the third shows the board or the table, so before the first
      // reply all three are hidden.
      const [view, isBoard] = [currentView(), presentation.isBoard()];
      const hasRows = Boolean(view?.reply.rows.length);
      paintBar();
      const apart = view ? apartHtml(host.state.cities, filter, view.reply.currencyCode) : false;
      elements.lbApart.toggleAttribute("hidden", !apart);
      patch(elements.lbApart, html`${apart}`);
      elements.lbEmpty.toggleAttribute("hidden", !view || hasRows);
      elements.lbBetaBoard.toggleAttribute("hidden", !hasRows || !isBoard);
      elements.lbClassic.toggleAttribute("hidden", !hasRows || isBoard);
      // The managers' awards go by takings, so their strip makes no sense beside another metric.
      elements.lbbManagers.toggleAttribute("hidden", metric !== "revenue");
      // With nothing to draw, the shared long list is given no rows, so it does not go on
      // following those of an earlier paint.
      if (view && hasRows && isBoard) renderBoard(view, metric, openKey);
      else if (view && hasRows) renderClassic(view);
      else list.follow([], String);
      // The sweeps below are for the classic layout only, and the one for columns needs a table
      // with rows in it.
      if (isBoard) return;
      globals.layoutSweep("leaderboard");
      if (hasRows) void globals.sweepTableColumns();
    }

    /** The board never waits for these two. */
    function loadBeside(): void {
      // Both belong to the board alone, so the classic table spends no requests on them. Switching
      // to the board calls this again and so fetches them then.
      if (presentation.isBoard()) for (const read of [managers, tower]) void read.load(stay);
    }

    function loadLeaderboard({ isByHand = true } = {}): Promise<boolean> {
      // Actions by hand force a reload, while opening the screen uses a plain load. Only the
      // ranking's promise is returned, so a caller does not wait for the managers or the tower.
      const loaded = isByHand ? ranking.reload(stay) : ranking.load(stay);
      loadBeside();
      return loaded;
    }

    function narrow(change: Partial<Filter>): Promise<boolean> {
      // The filter has to change before the load, because the urls are built from it. The list
      // restarts as its old position belongs to other rows.
      filter = { ...filter, ...change };
      list.restart();
      return loadLeaderboard();
    }

    function chooseMetric(code: string): void {
      if (code === metric) return;
      // An unknown code becomes takings. No request is made: every metric is ranked from the reply
      // already held, and the open row is closed as the order changes.
      metric = lbbMetricKey(code);
      openKey = "";
      repaint();
    }

    function lbbToggleRow(key: string, row: HTMLElement): void {
      // The key of the open row closes it; any other key moves the opening there, so two rows are
      // never open at once.
      openKey = key === openKey ? "" : key;
      paintAround(row, repaint);
    }

    function switchPresentation(): void {
      repaint();
      loadBeside();
    }

    // The function itself is passed, not its result, so the rail can ask for a fresh view each
    // time it draws.
    registerRail("leaderboard", "Блоки рейтинга", LEADERBOARD_BLOCKS, currentView);
    bindLook(page, host.signal);
    presentation.bind(page, switchPresentation, host.signal);
    // The period that is already on is ignored, to save a reload. Refresh is wrapped in an arrow
    // so that the action's arguments never reach loadLeaderboard as its options.
    bindActions(host, page, {
      click: {
        "lbb-period": (chosen) => chosen !== period() && narrow({ period: chosen }),
        "lbb-metric": chooseMetric,
        "lbb-refresh": () => loadLeaderboard(),
        "lbb-reset": () => narrow(NO_FILTER),
        "lbb-apart": (city) => narrow({ city }),
        "lbb-toggle": lbbToggleRow,
        "lb-emp": (id, { dataset }) => drawer.openGamifDrawer(id, dataset.lbCity ?? ""),
      },
      change: { "lbb-city": (_, select) => narrow({ city: select.value }) },
    });

    return {
      open(visit) {
        // Must precede the load below, which hands this visit to the reads.
        stay = visit;
        presentation.enter();
        // A city that was taken from this person since would be refused.
        if (!lbCityTitle(host, filter.city)) filter = { ...filter, city: "" };
        // Painted before loading, so data kept from an earlier visit shows at once while the new
        // request runs.
        repaint();
        return loadLeaderboard({ isByHand: false });
      },
      reload(context: LiveReloadContext) {
        // A live reload goes by its own context and not by the visit. The result of these two is
        // dropped, and only the ranking's is reported back.
        if (presentation.isBoard()) for (const read of [managers, tower]) void read.refresh(context);
        return ranking.refresh(context);
      },
      liveCity: () => filter.city,
      reloadsEveryMs: 60_000,
      // Returns the current filter object; since narrow makes a new one each time, a selection
      // taken earlier does not change afterwards.
      selection: () => filter,
      edits: "#leaderboardPage textarea",
      close: drawer.closeGamifDrawer,
    };
  },
});
