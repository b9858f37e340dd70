// The strip above the board. Each person shows, hides and orders its tiles.

import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { html } from "../../../lib/dom/html";
import { globals } from "../../../lib/globals";
import { bytesText } from "../../../lib/screen/files/size";
import { type Tile, tileHtml } from "../../../lib/screen/look/figures";
import type { Listing } from "../listing";

/**
 * What one repaint of the strip needs; each tile picks its figure from it.
 */
interface StripData {
  totals: Listing["totals"];
  /** The figures are those of one folder, and not to be taken for the whole drive's. */
  inFolder: boolean;
}

/**
 * A zero count gives empty Html, so the tile is left out and no 0 is shown.
 */
function countHtml(look: Tile, count: number): Html {
  return count ? tileHtml({ ...look, figure: count }) : html``;
}

/** Of the whole drive only. */
function driveCount(
  key: "cities" | "named" | "categories" | "recent",
  title: string,
  icon: string,
): RailBlock<StripData> {
  // The key does two jobs: it names the block and picks the field of totals, so it must be spelled
  // as in the listing. Inside a folder the count is passed as 0, which makes countHtml drop the
  // tile.
  return {
    key,
    title,
    render: ({ totals, inFolder }) => countHtml({ caption: title, icon }, inFolder ? 0 : totals[key]),
  };
}

const TILES: readonly RailBlock<StripData>[] = [
  {
    key: "total",
    title: "Файлов",
    // Goes straight to tileHtml, so this tile stays even at 0; only its caption changes inside a
    // folder.
    render: ({ totals, inFolder }) =>
      tileHtml({ caption: inFolder ? "Файлов в папке" : "Файлов", icon: "files", tone: "info", figure: totals.count }),
  },
  {
    key: "volume",
    title: "Объём",
    render: ({ totals }) => tileHtml({ caption: "Объём", icon: "hard-drive", figure: bytesText(totals.size) }),
  },
  driveCount("recent", "За 7 дней", "clock"),
  driveCount("cities", "Городов", "map-pin"),
  {
    key: "common",
    title: "Общих",
    // Unlike the driveCount tiles, this one also shows inside a folder, provided the count is not
    // 0.
    render: ({ totals }) => countHtml({ caption: "Общих", icon: "globe" }, totals.common),
  },
  driveCount("named", "С сотрудником", "user"),
  driveCount("categories", "Категорий", "tag"),
];

/**
 * The rail is made once, and the returned function repaints that same rail with fresh data. Call
 * this once and keep the result.
 */
export function createTiles(): (data: StripData) => void {
  const tiles = globals.makeBlockRail({
    railSel: "#docbStrip",
    btnSel: "#docbStripBtn",
    popSel: "#docbStripPop",
    persistKey: "tq:rail:docbstrip",
    title: "Плитки документов",
    blocks: TILES,
  });
  return (data) => {
    tiles.render(data);
    tiles.setup();
  };
}
