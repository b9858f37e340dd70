// «Плитки склада»: one strip for both segments. Each person shows, hides and orders its tiles.
import type { StockStatus } from "../../../contracts/inventory";
import type { RailBlock } from "../../../contracts/layout";
import { html } from "../../../lib/dom/html";
import { formatAmount, formatNumber } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { tileHtml } from "../../../lib/screen/look/figures";
import { pluralize } from "../../../lib/text";
import type { Inventory, Part, Segment } from "../context";
import { standingOf } from "../equipment/units";
import { figuresOf, type StockFigures } from "../stock/figures";
import { statusOf } from "../stock/marks";

/**
 * One snapshot for all tiles. `getData` builds it anew for each painting, so a tile keeps nothing
 * between paintings and depends only on what it is handed here.
 */
interface StripData {
  segment: Segment;
  /** Nothing while it is not read: another city's figures must not stand for it. */
  stock?: StockFigures & { rows: number };
  /** Units by status; nothing while they are not read. */
  units?: { count: number; byStatus: Readonly<Record<string, number>> };
  /**
   * Writes an amount in the city's currency and locale, so tiles need not know the city.
   */
  money(amount: number): string;
}

type Tile = RailBlock<StripData>;

const positions = (count: number) =>
  html`${formatNumber(count)} <span>${pluralize(count, "позиция", "позиции", "позиций")}</span>`;

/** Only the conditions that some piece has show a tile. */
function statusTile(key: string, title: string, wanted: Segment, code: string, icon: string): Tile {
  // Stock and units have separate codes and counts, although some codes, such as `repair`, occur
  // in both. The wanted segment decides which counts and which names are used.
  const isStock = wanted === "stock";
  return {
    key,
    title,
    render({ segment, stock, units }) {
      // Data not yet read and a code without a count both come to 0, which hides the tile.
      const count = (isStock ? stock?.byStatus[code as StockStatus] : units?.byStatus[code]) ?? 0;
      // Empty markup stands for no tile. `st_repair` shows with 4 pieces in repair while the stock
      // is open, and disappears at 0 or when the equipment is open.
      if (segment !== wanted || !count) return html``;
      const { label, tone } = isStock ? statusOf(code) : standingOf(code);
      return tileHtml({ caption: label, icon, tone, figure: formatNumber(count), note: isStock ? "штук" : "единиц" });
    },
  };
}

/**
 * Tiles of both segments share this list, and each returns empty markup while the other segment is
 * open. The two hero tiles stay even without data; the others need something to count.
 */
const TILES: readonly Tile[] = [
  {
    key: "stock_hero",
    title: "Склад: всего",
    render({ segment, stock }) {
      if (segment !== "stock") return html``;
      // A dash tells a stock that is not read from an empty one, which shows 0.
      const figure = stock ? formatNumber(stock.pieces) : "—";
      const note = stock && positions(stock.rows);
      return tileHtml({ caption: "На складе", icon: "boxes", figure, note, size: "hero" });
    },
  },
  statusTile("st_working", "Склад: в работе", "stock", "working", "circle-check"),
  statusTile("st_repair", "Склад: ремонт", "stock", "repair", "wrench"),
  statusTile("st_broken", "Склад: сломано", "stock", "broken", "circle-x"),
  {
    key: "st_park",
    title: "Склад: стоимость парка",
    render({ segment, stock, money }) {
      // The defaults cover a stock that is not read: both are 0 then, and the tile stays away.
      const { parkValue = 0, unpriced = 0 } = stock ?? {};
      // One position without a price is enough to show the tile even at a value of 0, so that
      // missing prices are noticed.
      if (segment !== "stock" || (!parkValue && !unpriced)) return html``;
      const note = unpriced ? html`<span>без цены:</span> ${positions(unpriced)}` : "по ценам позиций";
      return tileHtml({ caption: "Стоимость парка", icon: "wallet", figure: money(parkValue), note });
    },
  },
  {
    key: "eq_hero",
    title: "Техника: всего",
    render({ segment, units }) {
      if (segment !== "equipment") return html``;
      // Totals without an `issued` entry mean that nobody holds a unit, so 0 is shown; units that
      // are not read are named as such in words.
      const note = units ? html`${units.byStatus.issued ?? 0} <span>на руках</span>` : "Данные не загружены";
      const figure = units ? formatNumber(units.count) : "—";
      return tileHtml({ caption: "Единиц техники", icon: "camera", figure, note, size: "hero" });
    },
  },
  statusTile("eq_in_stock", "Техника: на складе", "equipment", "in_stock", "package"),
  statusTile("eq_issued", "Техника: выдано", "equipment", "issued", "user-check"),
  statusTile("eq_repair", "Техника: ремонт", "equipment", "repair", "wrench"),
  statusTile("eq_written_off", "Техника: списано", "equipment", "written_off", "archive-x"),
];

export function createStrip(inventory: Inventory): Part {
  const { city } = inventory.host;

  function getData(): StripData {
    const rows = inventory.rows();
    const equipment = inventory.equipment.data;
    // The stock's own data serves only as the sign that it has been read; the figures come from
    // `rows()`. While either source is missing its field stays empty, and the tiles can tell that
    // from a count of 0.
    return {
      segment: inventory.view.segment,
      stock: inventory.stock.data && { ...figuresOf(rows), rows: rows.length },
      units: equipment && { count: equipment.items.length, byStatus: equipment.totals },
      // Currency and locale are asked for at each call, so a change of either shows at the next
      // painting.
      money: (amount) => formatAmount(amount, city.currency(), city.locale()),
    };
  }

  // Made once for the strip and kept by the closure. It gets the getter itself as well as the
  // snapshot that `paint` passes.
  const strip = globals.makeBlockRail({
    railSel: "#inbStrip",
    btnSel: "#inbStripBtn",
    popSel: "#inbStripPop",
    persistKey: "tq:rail:inbstrip",
    title: "Плитки склада",
    blocks: TILES,
    getData,
  });

  return {
    in: "catalog board",
    paint() {
      strip.render(getData());
      strip.setup();
    },
  };
}
