/** «Сводка» above and beside its days: hero cards, strip and rail; and what other views share of it. */
import type { DirectorMonth } from "../../../contracts/director";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { addMonthsIso } from "../../../lib/domain/calendar";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { _split } from "../../../lib/screen/rail-blocks";
import { chooseComparison } from "../../../lib/screen/remembered-views";
import type { Director, Part } from "../context";
import { expenseSplitHtml } from "./expense-split";
import type { ComparedMonth } from "./figures";
import { flagsHtml } from "./flags";
import { heroHtml } from "./hero";
import { DIR_BLOCKS } from "./rail";
import { DIRB_STRIP_BLOCKS } from "./strip";
import "./overview.css";

/**
 * «Планы» is not among the views, so the notice is not painted there. Without a summary the place
 * is emptied, so no warning of an earlier month stays.
 */
export function createFlags(director: Director): Part {
  const { dirFlags } = findElements({ dirFlags: "element" });
  return {
    views: ["summary", "cities", "payroll", "finance", "transfers", "analytics"],
    paint() {
      const summary = director.summary();
      patch(dirFlags, summary ? flagsHtml(summary, director.host.state.cities) : html``);
    },
  };
}

export function createExpenseSplit(director: Director): Part {
  const { dirbExpenseSplit } = findElements({ dirbExpenseSplit: "element" });
  return {
    views: ["summary", "finance"],
    paint() {
      const summary = director.summary();
      patch(dirbExpenseSplit, summary ? expenseSplitHtml(summary.kpis) : html``);
    },
  };
}

/**
 * Owns the hero, the strip and the rail, which all draw from `shownMonth`. The earlier month is
 * kept here between paints.
 */
export function createOverview(director: Director): Part {
  const { host, reads } = director;
  const elements = findElements({ dirbHero: "element", dirCompare: "input" });
  let previous: DirectorMonth | undefined;

  /**
   * Every month read asks for the earlier month anew. Until it answers the last one stays, or the comparisons would
   * blink once a minute.
   */
  function shownMonth(): ComparedMonth | undefined {
    const summary = director.summary();
    const before = addMonthsIso(director.month(), -1);
    const read = reads.data.dirPrevSummary.get(before);
    // Undefined means that the read has not answered, and then the kept month stays if it is still
    // the right one. Going from March to April makes `before` March, so the kept February is
    // dropped at once. An answer of null clears it as well.
    if (read !== undefined || !summary || previous?.month !== before) previous = read ?? undefined;
    return summary
      ? { summary, previous, today: host.city.businessDate(), compares: Boolean(host.state.dirCompare) }
      : undefined;
  }

  const strip = globals.makeBlockRail({
    railSel: "#dirbStrip",
    btnSel: "#dirbStripBtn",
    popSel: "#dirbStripPop",
    blocks: DIRB_STRIP_BLOCKS,
    persistKey: "tq:rail:dirbstrip",
    title: "Плитки дирекции",
  });
  const rail = globals.makeBlockRail({
    railSel: "#dirRail",
    btnSel: "#dirBlocksBtn",
    popSel: "#dirBlocksPop",
    blocks: DIR_BLOCKS,
    persistKey: "tq:rail:dir",
    title: "Блоки дирекции",
  });
  // The rail gets its data through the tab, from the same `shownMonth`, and may be handed
  // undefined.
  globals.registerTab("dir", { getData: shownMonth, rail, split: _split("dir") });

  function paint(): void {
    const shown = shownMonth();
    patch(elements.dirbHero, shown ? heroHtml(shown) : html``);
    // The strip is not part of the registered tab, so it is drawn here by hand.
    strip.render(shown);
    strip.setup();
    // The box follows the stored state, so a choice made elsewhere shows after the next paint.
    elements.dirCompare.checked = Boolean(host.state.dirCompare);
    globals.layoutSweep("dir");
  }

  bindActions(host, director.board, {
    change: {
      "dir-compare"() {
        // The choice goes into the state before the repaint. Since `paint` sets the box from the
        // state, the other order would undo the tick.
        chooseComparison(host.state, elements.dirCompare.checked);
        director.repaint();
      },
    },
  });

  return {
    views: ["summary"],
    paint,
  };
}
