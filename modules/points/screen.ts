// «Анализ точек»: the month's points as a league beside the city's map, or as a table with its rail.
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { bindActions } from "../../lib/screen/actions";
import { segmentsHtml } from "../../lib/screen/look/controls";
import { registerRail } from "../../lib/screen/rail-blocks";
import { createRankingScreen } from "../../lib/screen/ranked-sheet/screen";
import { itemsOf, type Ranking } from "../../lib/screen/ranked-sheet/sheet";
import { nextSort, rankingTableHtml, type Sort, sortRows } from "../../lib/screen/ranked-sheet/table";
import { boardHtml } from "./board";
import { cityFrameHtml } from "./city-frame";
import { type Choice, leagueOf, SORTS, STRENGTHS } from "./league";
import { createCityMap } from "./map";
import { POINTS_BLOCKS } from "./rail";
import { createTiles } from "./tiles";

const FORMS = [
  { value: "table", label: "Таблица", icon: "table" },
  { value: "map", label: "Карта", icon: "map" },
];

export default defineScreen({
  routes: ["points"],
  firstReads: ["/api/points-analysis?city={city}&month={month}", "/api/point-coords?city={city}", "/api/maps-config"],
  // The filter, the sort and the form live in this closure, so they last as long as the mount and
  // are kept between visits. Actions change them and ask for a repaint; drawing happens only in
  // `paint`.
  mount(host) {
    const elements = findElements({
      pointsPage: "element",
      pointsPeriod: "element",
      pointsStatus: "element",
      pointsView: "element",
      pointsNotice: "element",
      pointsTiles: "element",
      pointsBoard: "element",
      pbLeague: "element",
      pointsForms: "element",
      pointsFrame: "element",
      pointsClassic: "element",
      pointsEditor: "element",
      pointsTable: "element",
    });
    let choice: Choice = { search: "", strength: "all", sort: "eff" };
    let sort: Sort | undefined;
    /** Beside the board: the table, or the public map of the city. */
    let form = "table";
    const paintTiles = createTiles();
    // `screen` is declared further down, so it is wrapped in a function and read when the map asks
    // for a repaint. The map must not ask while it is being created.
    const map = createCityMap(host, () => screen.repaint());

    // The league is worked out once and handed to the tiles, the list and the map, so the three
    // can't disagree.
    function paintBoard(ranking: Ranking): void {
      const league = leagueOf(ranking);
      paintTiles(league);
      patch(elements.pbLeague, boardHtml(league, choice, map));
      map.paint(league);
    }

    function paintTable({ headers, rows }: Ranking): void {
      const shown = sortRows(rows, sort);
      const table = rankingTableHtml({ label: "Точки", headers, rows: shown, sort, editedAs: "points" });
      patch(elements.pointsTable, table);
    }

    // Also handles a month that is missing: the tiles are hidden then and neither board nor table
    // is redrawn, but the form switch and the city frame still are.
    function paint(ranking: Ranking | undefined, isBoard: boolean): void {
      // The map of the city needs no month, so a failed one leaves it reachable.
      if (isBoard) form = "table";
      // Read after the reset above, so the frame never shows beside the board, and whoever leaves
      // the board lands on the table.
      const isMap = form === "map";
      elements.pointsTiles.toggleAttribute("hidden", !ranking || !isBoard);
      elements.pointsForms.toggleAttribute("hidden", isBoard);
      elements.pointsFrame.toggleAttribute("hidden", !isMap);
      // These two can only be hidden here, never shown: when the table is chosen, whatever state
      // they already have stands. Plain assignment would reveal a table or an editor that was
      // hidden for another reason.
      elements.pointsClassic.hidden ||= isMap;
      elements.pointsEditor.hidden ||= isMap;
      patch(
        elements.pointsForms,
        segmentsHtml({ label: "Точки", mark: "data-points-view", chosen: form, choices: FORMS }),
      );
      // Leaving the map form empties the frame instead of just hiding it.
      patch(elements.pointsFrame, isMap ? cityFrameHtml(host) : html``);
      if (ranking && isBoard) paintBoard(ranking);
      else if (ranking) paintTable(ranking);
    }

    const screen = createRankingScreen(host, {
      route: "points",
      path: "/api/points-analysis",
      elements: {
        page: elements.pointsPage,
        period: elements.pointsPeriod,
        status: elements.pointsStatus,
        view: elements.pointsView,
        notice: elements.pointsNotice,
        board: elements.pointsBoard,
        table: elements.pointsClassic,
        editor: elements.pointsEditor,
      },
      failure: "Не удалось загрузить лист «Анализ Точек».",
      refreshFailure: "Не удалось обновить точки — показаны прежние данные",
      paint,
    });
    // The ranking is read each time the function is called, so the blocks follow the month and
    // city now loaded; without one they get undefined.
    registerRail("points", "Блоки точек", POINTS_BLOCKS, () => {
      const { ranking } = screen;
      return ranking && { cityTitle: host.city.title(), points: itemsOf(ranking) };
    });

    // Overwrites just the fields given, so a search survives a change of filter. Filter and sort
    // values come from the page and are looked up in the known lists first, falling back to "all"
    // and "eff".
    function choose(change: Partial<Choice>): void {
      choice = { ...choice, ...change };
      screen.repaint();
    }

    bindActions(host, elements.pointsPage, {
      click: {
        "points-view"(chosen) {
          form = chosen;
          screen.repaint();
        },
        "sort-column"(column) {
          // The column arrives as text from the page and is turned into a number; the next state
          // depends on the present one, so pressing a heading again can change its order.
          sort = nextSort(sort, Number(column));
          screen.repaint();
        },
        "pb-filter": (value) => choose({ strength: STRENGTHS.find((strength) => strength === value) ?? "all" }),
        "pb-map-toggle": map.toggle,
        "pb-coords-retry": map.retry,
        "pb-bind": map.bind,
        "pb-bind-cancel": map.cancelBinding,
        "pb-goto": map.show,
      },
      input: { "pb-search": (_, { value }) => choose({ search: value }) },
      change: { "pb-sort": (_, { value }) => choose({ sort: SORTS.find(([key]) => key === value)?.[0] ?? "eff" }) },
    });

    return {
      ...screen.record,
      async open(visit) {
        // Not awaited yet: the map gets the promise and can start its own load while the month is
        // still on its way.
        const opened = screen.record.open(visit);
        map.load(visit, opened);
        await opened;
        // Unfolds only after the month has been dealt with, and not when the visit was given up in
        // the meantime, as the user may be elsewhere by then.
        if (visit.name === "points-map" && !visit.signal.aborted) map.unfold();
      },
      cityChanged(visit) {
        // The same pairing as in `open`, but nothing is unfolded: a change of city leaves the map
        // as the user had it.
        const changed = screen.record.cityChanged(visit);
        map.load(visit, changed);
        return changed;
      },
      close() {
        // Closing doesn't end the mount: the next `open` goes on with the same map object, filter
        // and form.
        map.close();
        screen.record.close();
      },
    };
  },
});
