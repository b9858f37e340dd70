// «Анализ сотрудников»: the month's photographers as a rating, or as a table with its rail.
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { patch } from "../../lib/dom/patch";
import { employeePhotoUrl } from "../../lib/domain/people";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { registerRail } from "../../lib/screen/rail-blocks";
import { createRankingScreen } from "../../lib/screen/ranked-sheet/screen";
import { itemsOf } from "../../lib/screen/ranked-sheet/sheet";
import { boardHtml } from "./board";
import { STAFF_BLOCKS } from "./rail";
import { type Choice, ratingOf, SORTS } from "./rating";
import { changedView, filteredAndSorted, readStaffView, tableHtml } from "./table";
import { createTiles } from "./tiles";

export default defineScreen({
  routes: ["staff"],
  firstReads: ["/api/staff-analysis?city={city}&month={month}"],
  // choice and view are the only state that this screen itself changes. The painter and the rail
  // read them at the moment they are called, so a change is a reassignment followed by a repaint.
  mount(host) {
    const { state, city } = host;
    const elements = findElements({
      staffPage: "element",
      staffPeriod: "element",
      staffStatus: "element",
      staffView: "element",
      staffNotice: "element",
      staffTiles: "element",
      staffBoard: "element",
      staffRating: "element",
      staffClassic: "element",
      staffEditor: "element",
      staffTable: "element",
    });
    const paintTiles = createTiles();
    // The board's choice lives only as long as this mount, while the table's view below is read
    // from storage and written back by changedView.
    let choice: Choice = { search: "", sort: "total" };
    let view = readStaffView();

    /** The directory may still be another city's, with a namesake in it. */
    function photoOf(name: string): string {
      return state.empDirCity === city.code() ? employeePhotoUrl(globals.findEmployeeByName(name)) : "";
    }

    const screen = createRankingScreen(host, {
      route: "staff",
      path: "/api/staff-analysis",
      elements: {
        page: elements.staffPage,
        period: elements.staffPeriod,
        status: elements.staffStatus,
        view: elements.staffView,
        notice: elements.staffNotice,
        board: elements.staffBoard,
        table: elements.staffClassic,
        editor: elements.staffEditor,
      },
      failure: "Не удалось загрузить лист «Анализ фотографов».",
      refreshFailure: "Не удалось обновить анализ сотрудников — показаны прежние данные",
      // Without a ranking only the tiles are hidden and the rest stays as it is. The table form
      // returns before a rating is made, since the tiles and the cards alone need one.
      paint(ranking, isBoard) {
        elements.staffTiles.hidden = !ranking || !isBoard;
        if (!ranking) return;
        if (!isBoard) return patch(elements.staffTable, tableHtml(ranking, view));
        const rating = ratingOf(ranking);
        paintTiles(rating);
        patch(elements.staffRating, boardHtml(rating, choice, photoOf));
      },
      reset(change) {
        if (change === "visit") view = readStaffView();
        // The directory goes by city, so a change of month alone does not ask for it. The repaint
        // afterwards brings in the photos that photoOf held back until then.
        if (change !== "month") void globals.ensureDirectory({ canContinue: host.capture() }).then(screen.repaint);
      },
    });

    // The getter works out its people on each call, so it follows the latest view and city. It
    // applies the exits filter but not topN: «Топ 5» shortens the table and leaves the totals of
    // the rail whole.
    registerRail("staff", "Блоки сотрудников", STAFF_BLOCKS, () => {
      const { ranking } = screen;
      return ranking && { cityCode: city.code(), people: itemsOf(filteredAndSorted(ranking, view)) };
    });

    function choose(change: Partial<Choice>): void {
      choice = { ...choice, ...change };
      screen.repaint();
    }

    // The change is checked and stored before the repaint, so the table and the rail both read the
    // accepted values.
    function setView(change: Parameters<typeof changedView>[1]): void {
      view = changedView(view, change);
      screen.repaint();
    }

    // Number is needed because viewOf compares strictly: the text "5" would match no offered
    // choice and fall back to 0. The table's sort key can go in raw, since viewOf checks it, while
    // the board's key is looked up in SORTS here.
    bindActions(host, elements.staffPage, {
      click: {
        "staff-dir": (sortDir) => setView({ sortDir }),
        "staff-min": (count) => setView({ minExits: Number(count) }),
        "staff-top": (count) => setView({ topN: Number(count) }),
      },
      input: { "sb-search": (_, { value }) => choose({ search: value }) },
      change: {
        "sb-sort": (_, { value }) => choose({ sort: SORTS.find(([key]) => key === value)?.[0] ?? "total" }),
        "staff-sort": (_, { value }) => setView({ sortBy: value }),
      },
    });

    return screen.record;
  },
});
