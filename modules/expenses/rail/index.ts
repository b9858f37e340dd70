/** The strip of tiles and the side rail, as each person has arranged them. */
import type { Html } from "../../../contracts/html";
import type { RailBlock } from "../../../contracts/layout";
import { html } from "../../../lib/dom/html";
import { globals } from "../../../lib/globals";
import { _split } from "../../../lib/screen/rail-blocks";
import type { Book } from "../context";
import type { Report } from "../report";
import { FINANCE_BLOCKS } from "./blocks";
import type { RailView } from "./figures";
import { awaitedTile, FINANCE_TILES } from "./tiles";

/** What is drawn before the first read. */
function untilRead(
  blocks: readonly RailBlock<RailView>[],
  awaitedHtml: (block: RailBlock<RailView>) => Html = () => html``,
): RailBlock<RailView | undefined>[] {
  // The choice is made at each render, not here, so one wrapped list serves both before and after
  // the first read. The spread keeps the other fields of a block, such as its key and title, as
  // they were.
  return blocks.map((block) => ({ ...block, render: (view) => (view ? block.render(view) : awaitedHtml(block)) }));
}

/**
 * Builds the strip and the rail once over a shared getData and returns only paint. The report
 * comes as a function because it is called again on each getData, so a later report is picked up
 * without building anything anew.
 */
export function createRail(book: Book, report: () => Report | undefined) {
  function getData(): RailView | undefined {
    const data = book.data();
    // Missing data gives undefined, not a half-filled view, and the renderers wrapped by untilRead
    // turn that into waiting tiles.
    if (!data) return undefined;
    return {
      data,
      shown: data[book.kind()],
      report: report(),
      today: book.host.city.businessDate(),
      month: book.currentMonth(),
      chosenCategory: book.filters.category,
      // The classic list has these buttons in its own head.
      mayApprove: book.mayApprove() && book.isBoard(),
    };
  }

  const strip = globals.makeBlockRail({
    railSel: "#finbStrip",
    btnSel: "#finbStripBtn",
    popSel: "#finbStripPop",
    persistKey: "tq:rail:finbstrip",
    title: "Плитки расходов",
    blocks: untilRead(FINANCE_TILES, awaitedTile),
    getData,
  });
  const rail = globals.makeBlockRail({
    railSel: "#financeRail",
    btnSel: "#financeBlocksBtn",
    popSel: "#financeBlocksPop",
    persistKey: "tq:rail:finance",
    title: "Блоки расходов",
    blocks: untilRead(FINANCE_BLOCKS),
    getData,
  });
  // paint calls render on the strip alone. The rail is handed over here, under the same name that
  // paint passes to layoutSweep.
  globals.registerTab("finance", { getData, rail, split: _split("finance") });

  return {
    paint(): void {
      strip.render(getData());
      strip.setup();
      globals.layoutSweep("finance");
    },
  };
}
