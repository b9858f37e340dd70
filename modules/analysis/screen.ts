/*
 * Runs the analysis screen: one bar, one notice and a place for each tab, of which one is shown.
 * The month's sheet is the main read, with insights and the previous month beside it, but a tab
 * may bring a read of its own that takes the sheet's part. Opening, a change of city and a change
 * of month all go through show, which resets, paints what is at hand and then loads. Reads ask the
 * shared painter for a repaint, and repaint does nothing unless a visit is open.
 */
import type { LiveReloadContext } from "../../contracts/live";
import type { Visit } from "../../contracts/screen";
import { waitAtMost } from "../../lib/async";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { patch } from "../../lib/dom/patch";
import { isMonthIso } from "../../lib/domain/calendar";
import { bindActions } from "../../lib/screen/actions";
import { bindLook } from "../../lib/screen/look/keyboard";
import { revealOpenTab } from "../../lib/screen/look/open-tab";
import { closeViewMore } from "../../lib/screen/look/view-bar";
import { mergePaints } from "../../lib/screen/merged-paint";
import { createRead } from "../../lib/screen/read";
import { freshnessText } from "../../lib/screen/read-notice";
import { createChecksDialog } from "./checks/dialog";
import type { Analysis, TabId } from "./context";
import { barHtml } from "./frame";
import { createInsightsRead } from "./month/insights";
import { createPrevious } from "./month/previous";
import { parseSheet, SHEET_FAILED, sheetUrl } from "./month/sheet";
import { createTabs, rememberedTab, rememberTab } from "./tabs";
import "./analysis.css";

/**
 * The longest that a finished read waits for the previous month, so a slow comparison cannot hold
 * back the month itself.
 */
const PREVIOUS_WAIT_MS = 50;

export default defineScreen({
  routes: ["analysis"],
  firstReads: [
    "/api/analysis?city={city}&month={month}",
    "/api/analysis?city={city}&month={lastMonth}",
    "/api/analysis/insights?city={city}&month={month}",
  ],
  mount(host) {
    const elements = findElements({
      analysisPage: "element",
      analysisBar: "element",
      analysisNotice: "element",
      analysisTabs: "element",
    });
    const { state, city } = host;
    // The business date cut to its first seven characters: "2024-05-17" gives "2024-05".
    const currentMonth = () => city.businessDate().slice(0, 7);
    // Shared with the team's rating. The current month is held as none, so that the screens follow when it turns.
    const month = () => state.analysisMonth || currentMonth();
    // What was asked for, not what is open: it may name a tab that does not exist or is not
    // allowed, and openTab settles that.
    let chosenTab: string | undefined;
    // The open visit, or undefined while the screen is closed. Painting and loading look at it
    // first.
    let stay: Visit | undefined;
    // Time of the last fresh answer in milliseconds, shown in the bar; 0 stands for no confirmed
    // answer.
    let confirmedAt = 0;
    /** Once only: whoever then looks through the other tabs is not pulled back. */
    let revealed: TabId | undefined;

    const painter = mergePaints(repaint);
    const insights = createInsightsRead(host, month, painter.soon);
    // The url is undefined until the summary's city is known. City and month are asked for through
    // functions, so each read uses those chosen at that moment.
    const sheet = createRead(host, {
      url: () => (state.summaryCity ? sheetUrl(city.code(), month()) : undefined),
      parse: (reply) =>
        parseSheet(reply, {
          city: city.code(),
          cityTitle: city.title(),
          month: month(),
          businessDate: city.businessDate(),
        }),
      // Its goal and its checks are of the same day as the sheet, so they follow its every change. The first left with it.
      paint: (data) => data && void insights.refresh({ currentSince: sheet.leftAt }),
      onNews: painter.soon,
      paintsOnOpening: true,
      notice: () => elements.analysisNotice,
      skeletonLines: 8,
      ignoresSyncTime: true,
      failure: SHEET_FAILED,
    });

    const previous = createPrevious(host, month, painter.soon);
    // What the tabs see of the screen. The data is handed out through functions, since a plain
    // value would be fixed at the moment of mounting, before anything is read.
    const analysis: Analysis = {
      host,
      page: elements.analysisPage,
      month,
      sheet: () => sheet.data,
      previousSheet: previous.sheet,
      previousStatus: previous.status,
      insights: () => insights.data,
      insightsStatus: () => insights.status,
      reloadInsights: () => insights.reload(),
      openTab: chooseTab,
      repaint: painter.now,
    };
    const tabs = createTabs(analysis);
    const sourceChecks = createChecksDialog(host);
    // Every tab keeps its own element for as long as the screen is mounted. Switching only hides
    // and shows them, so a closed tab's markup stays in place.
    const places = new Map(tabs.map((tab) => [tab, document.createElement("div")]));
    for (const place of places.values()) place.className = "stack";
    elements.analysisTabs.append(...places.values());

    // Comparing with false lets a tab without an isAllowed of its own through.
    const offered = () => tabs.filter((tab) => tab.isAllowed?.() !== false);
    // An unknown or forbidden choice falls back to the first tab on offer, and to undefined if
    // there is none. It is worked out at each call, so a change of rights takes effect at the next
    // paint.
    const openTab = () => offered().find(({ id }) => id === chosenTab) ?? offered()[0];

    function paintBar(): void {
      const open = openTab();
      // The freshness shown belongs to the read that feeds the open tab.
      const read = open?.read ?? sheet;
      const status = read.status ? freshnessText(read.status, confirmedAt, city.timezone()) : "";
      elements.analysisBar.classList.toggle("is-stale", Boolean(read.status?.failure));
      patch(
        elements.analysisBar,
        barHtml({ tabs: offered(), open, month: month(), currentMonth: currentMonth(), status }),
      );
    }

    function repaint(): void {
      if (!stay) return;
      paintBar();
      const open = openTab();
      // Compared with the last revealed tab, so that repaints of the same tab leave the bar's
      // scroll position alone.
      if (revealed !== open?.id) void revealOpenTab(elements.analysisBar.querySelector(".tabs"));
      revealed = open?.id;
      for (const [tab, place] of places) {
        place.toggleAttribute("hidden", tab !== open);
        // Hidden tabs are not painted; they catch up when opened, because chooseTab paints at
        // once.
        if (tab === open) tab.paint(place);
      }
    }

    // Wraps the main read of load and reload alike, and passes on whether its answer was fresh.
    async function confirmed(read: Promise<boolean>): Promise<boolean> {
      const isFresh = await read;
      // Both months are read at once, and one painting is dear.
      await waitAtMost(previous.answered(), PREVIOUS_WAIT_MS);
      // A failed read leaves the earlier time, so the bar goes on telling how old the shown
      // figures are.
      if (isFresh) confirmedAt = Date.now();
      painter.settle();
      // The screen may have closed during the waits. The bar is drawn here because its text
      // depends on the time just set.
      if (stay) paintBar();
      return isFresh;
    }

    // Loads what the open tab needs: its own read if it has one, otherwise the sheet with its
    // companions.
    function load(visit: Visit): Promise<boolean> {
      const { read: own, comparesMonths } = openTab() ?? {};
      elements.analysisNotice.classList.toggle("is-aside", Boolean(own));
      insights.belongTo(visit);
      // Started before the check below, so the main read goes out in either case. The companions
      // are for tabs fed by the sheet.
      const loaded = confirmed((own ?? sheet).load(visit));
      // Until a city is known, the usual one stands in, and a refusal of its reads would erase what the device has saved.
      if (own || !state.summaryCity) return loaded;
      // They travel beside the month, which waits for neither.
      void insights.load();
      // Called for its effect, not its result: asking for the previous sheet is what sets off its
      // read.
      if (comparesMonths) previous.sheet();
      return loaded;
    }

    /** Another city or month: nothing that was chosen within the last one holds. */
    function show(visit: Visit): Promise<boolean> {
      // Must come first, since painting gives up without a visit. The resets come before the
      // paint, so no tab draws with a choice from the last city or month.
      stay = visit;
      if (!(openTab()?.read ?? sheet).status?.hasData) confirmedAt = 0;
      previous.askAgain();
      for (const tab of tabs) tab.reset?.();
      painter.now();
      return load(visit);
    }

    function chooseMonth(chosen: string): unknown {
      // Nothing happens on a closed screen, for a malformed month or for the month already shown,
      // so a repeated press costs no read.
      if (!stay || !isMonthIso(chosen) || chosen === month()) return;
      state.analysisMonth = chosen === currentMonth() ? null : chosen;
      return show(stay);
    }

    function chooseTab(id: TabId): unknown {
      closeViewMore(elements.analysisBar);
      chosenTab = id;
      rememberTab(id);
      // Painted before loading, so the press is answered at once with whatever is already held.
      painter.now();
      return stay && load(stay);
    }

    // The periodic refresh, once a minute. A tab with its own read refreshes that alone and leaves
    // the sheet and the insights be.
    async function reload(context: LiveReloadContext): Promise<boolean> {
      const own = openTab()?.read;
      if (own) return confirmed(own.refresh(context));
      if (previous.askAgain()) painter.now();
      const isFresh = await confirmed(sheet.refresh(context));
      // A plan of a day and a check without an exit change what it tells, but not the sheet.
      if (isFresh) void insights.refresh(context);
      return isFresh;
    }

    bindLook(elements.analysisPage, host.signal);
    bindActions(host, elements.analysisPage, {
      click: {
        month: chooseMonth,
        tab(id) {
          // The id arrives from the markup as plain text. Looking it up among the offered tabs
          // turns it into a known one and ignores the rest.
          const chosen = offered().find((tab) => tab.id === id);
          return chosen && chooseTab(chosen.id);
        },
        "analysis-checks": sourceChecks.open,
      },
      change: {
        "month-select"(_, select) {
          // The live refresh waits for whoever is in a field.
          select.blur();
          return chooseMonth(select.value);
        },
      },
    });

    return {
      open(visit) {
        // The address comes first, then the tab last chosen on this screen, then the one stored on
        // the device.
        chosenTab = visit.params.get("tab") ?? chosenTab ?? rememberedTab();
        return show(visit);
      },
      cityChanged: show,
      reload,
      reloadsEveryMs: 60_000,
      liveCity: () => openTab()?.liveCity?.() ?? city.code(),
      // The month and the tab together tell one selection from another.
      selection: () => [month(), openTab()?.id],
      close() {
        // Stops late answers from painting a closed screen. Forgetting the revealed tab makes the
        // next opening bring it into view again.
        stay = undefined;
        revealed = undefined;
        sourceChecks.close();
      },
    };
  },
});
