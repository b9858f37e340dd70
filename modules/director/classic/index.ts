/** The layout before the board. The page carries none of its hosts at present; each is painted where one stands. */
import type { Html } from "../../../contracts/html";
import { flip } from "../../../lib/dom/delegate";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { chooseView } from "../../../lib/screen/remembered-views";
import type { Director, Part } from "../context";
import { dirDayDrillHtml } from "../days/drawer";
import { dirbDayCities } from "../days/money-sheet";
import type { ComparedMonth } from "../overview/figures";
import { forecastHtml, kpiCardsHtml, ratiosHtml } from "./kpis";
import { moneyMirrorHtml } from "./money-mirror";
import { dayTableHtml } from "./table";

/**
 * Paints the older layout section by section, with a map from element id to the function that
 * draws it. Each paint collects the summary, the previous month and the settings afresh and hands
 * them to the sections found on the page. The opened days and the hide-empty choice live in this
 * closure, so they outlast a repaint but not the part itself; density and grouping are kept in the
 * host's state. Handlers change one of these and then paint.
 */
export function createClassic(director: Director): Part {
  const { host, board, reads } = director;
  const { state } = host;
  const openDays = new Set<string>();
  let hidesEmpty = false;

  // A closed day gives false, so its drawer is not built. Without the money sheet an open day is
  // drawn from an empty grid.
  const drillHtml = (date: string) =>
    openDays.has(date) && dirDayDrillHtml(dirbDayCities(reads.data.dirMoney?.grid ?? [], date));
  const sections: Record<string, (shown: ComparedMonth) => Html> = {
    dirKpis: (shown) => kpiCardsHtml(shown, state.dirDensity === "compact"),
    dirRatios: ({ summary }) => ratiosHtml(summary.kpis),
    dirForecast: ({ summary }) => forecastHtml(summary.kpis),
    dirTable: (shown) => dayTableHtml(shown, { hidesEmpty, byDecades: state.dirGroup === "decades", drillHtml }),
    dirMoneyTable: () => moneyMirrorHtml(reads.data.dirMoney, reads.data._directorSupplementErrors.money),
  };

  function paint(): void {
    const summary = director.summary();
    const previous = reads.dirPrevSummaryFor() ?? undefined;
    const shown = summary && {
      summary,
      previous,
      today: host.city.businessDate(),
      compares: Boolean(state.dirCompare),
    };
    // Without a summary each section found is emptied, the money table included, though that one
    // draws from its own read.
    for (const [id, draw] of Object.entries(sections)) {
      const section = document.getElementById(id);
      if (section) patch(section, shown ? draw(shown) : html``);
    }
  }

  // Density and grouping repaint only when chooseView returns something truthy.
  bindActions(host, board, {
    click: {
      "dir-density": (density) => chooseView(state, "dirDensity", density) && paint(),
      "dir-group": (grouping) => chooseView(state, "dirGroup", grouping) && paint(),
      "dir-day"(date) {
        flip(openDays, date);
        paint();
      },
    },
    change: {
      "dir-hide-zero"(_, box) {
        hidesEmpty = box.matches(":checked");
        paint();
      },
    },
  });

  return { views: ["summary"], paint };
}
