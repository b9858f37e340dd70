// «Анализ точек»: the month's points as a league with the city's map, or as a table with its rail.
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { patch } from "../../lib/dom/patch";
import { bindActions } from "../../lib/screen/actions";
import { registerRail } from "../../lib/screen/rail-blocks";
import { createRankingScreen } from "../../lib/screen/ranked-sheet/screen";
import { itemsOf, type Ranking } from "../../lib/screen/ranked-sheet/sheet";
import { nextSort, rankingTableHtml, type Sort, sortRows } from "../../lib/screen/ranked-sheet/table";
import { boardHtml } from "./board";
import { type Choice, type League, leagueOf, SORTS } from "./league";
import { POINTS_BLOCKS } from "./rail";
import { createTiles } from "./tiles";

const STRENGTHS = ["all", "strong", "mid", "weak"] as const;

export default defineScreen({
  routes: ["points"],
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
      pointsClassic: "element",
      pointsEditor: "element",
      pointsTable: "element",
    });
    let choice: Choice = { search: "", strength: "all", sort: "eff" };
    let sort: Sort | undefined;
    const paintTiles = createTiles();

    function paintTable({ headers, rows }: Ranking): void {
      const shown = sortRows(rows, sort);
      const table = rankingTableHtml({ label: "Точки", headers, rows: shown, sort, editedAs: "points" });
      patch(elements.pointsTable, table);
    }

    function paint(ranking: Ranking | undefined, isBoard: boolean): void {
      elements.pointsTiles.hidden = !ranking || !isBoard;
      if (!ranking) return;
      if (isBoard) paintBoard(leagueOf(ranking));
      else paintTable(ranking);
    }

    function paintBoard(league: League): void {
      paintTiles(league);
      patch(
        elements.pbLeague,
        boardHtml(league, choice, () => false),
      );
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
    registerRail("points", "Блоки точек", POINTS_BLOCKS, () => {
      const { ranking } = screen;
      return ranking && { cityTitle: host.city.title(), points: itemsOf(ranking) };
    });

    function choose(change: Partial<Choice>): void {
      choice = { ...choice, ...change };
      screen.repaint();
    }

    bindActions(host, elements.pointsPage, {
      click: {
        "pb-filter": (value) => choose({ strength: STRENGTHS.find((strength) => strength === value) ?? "all" }),
        "sort-column"(column) {
          sort = nextSort(sort, Number(column));
          screen.repaint();
        },
      },
      input: { "pb-search": (_, { value }) => choose({ search: value }) },
      change: { "pb-sort": (_, { value }) => choose({ sort: SORTS.find(([key]) => key === value)?.[0] ?? "eff" }) },
    });

    return screen.record;
  },
});
