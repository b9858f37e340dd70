// The strip above the board. Each person shows, hides and orders its tiles.
import type { Html } from "../../contracts/html";
import type { RailBlock } from "../../contracts/layout";
import { html, typed } from "../../lib/dom/html";
import { tidyDecimal } from "../../lib/domain/analysis";
import { formatNumber } from "../../lib/domain/money";
import { globals } from "../../lib/globals";
import { type Tile, tileHtml } from "../../lib/screen/look/figures";
import { money } from "../../lib/screen/rail-figures";
import type { League, Point } from "./league";
import { rateText } from "./words";

/**
 * A missing point gives empty markup, so neither the best nor the weakest tile needs its own
 * check. A nameless point still gets a tile, with a dash for its name, and a null rate becomes a
 * dash through rateText.
 */
function pointTileHtml(look: Pick<Tile, "caption" | "icon" | "tone">, point: Point | undefined): Html {
  if (!point) return html``;
  const note = html`<span>${rateText(point.perHour)}</span> · <span>сбор ${money(point.takings)}</span>`;
  return tileHtml({ ...look, figure: html`<span class="points-name">${typed(point.name || "—")}</span>`, note });
}

const TILES: readonly RailBlock<League>[] = [
  {
    key: "takings",
    title: "Общий сбор",
    // The average is guarded against an empty list: 9000 over three points gives 3000, and no
    // points give 0 instead of NaN.
    render: ({ takings, points }) =>
      tileHtml({
        caption: "Общий сбор",
        icon: "wallet",
        tone: "info",
        figure: money(takings),
        note: `в среднем ${money(points.length ? takings / points.length : 0)} на точку`,
      }),
  },
  {
    key: "rate",
    title: "Сбор в час",
    render: ({ perHour }) =>
      tileHtml({
        caption: "Сбор в час",
        icon: "gauge",
        tone: "good",
        figure: rateText(perHour),
        note: "по всему городу",
      }),
  },
  {
    key: "exits",
    title: "Выходы",
    render: ({ exits, points }) =>
      tileHtml({
        caption: "Выходы",
        icon: "footprints",
        figure: formatNumber(tidyDecimal(exits)),
        note: `${points.filter((point) => point.exits > 0).length} из ${points.length} точек работали`,
      }),
  },
  {
    key: "top",
    title: "Топ-точка",
    // Takes the first point as it comes, so the league must arrive with its best point in front.
    render: ({ points: [first] }) => pointTileHtml({ caption: "Топ-точка", icon: "trophy", tone: "good" }, first),
  },
  {
    key: "weak",
    title: "Слабая точка",
    render({ points }) {
      // Searches from the end and passes over points that had no exits or have no rate, since an
      // idle point is not a weak one. With rates 900, 400 and null the tile shows 400. A single
      // point is not compared with itself.
      const last =
        points.length > 1 ? points.findLast(({ exits, perHour }) => exits > 0 && perHour !== null) : undefined;
      return pointTileHtml({ caption: "Слабая точка", icon: "trending-down", tone: "bad" }, last);
    },
  },
];

/**
 * The rail is made once, and the returned function is called for each new league. It renders the
 * tiles before it runs setup.
 */
export function createTiles(): (league: League) => void {
  const tiles = globals.makeBlockRail({
    railSel: "#pbStrip",
    btnSel: "#pbStripBtn",
    popSel: "#pbStripPop",
    persistKey: "tq:rail:pbstrip",
    title: "Плитки точек",
    blocks: TILES,
  });
  return (league) => {
    tiles.render(league);
    tiles.setup();
  };
}
