/** Beside the table: the month's tiles and blocks, as each person has chosen them. */
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { DRAGGED } from "../../../lib/screen/block-manager";
import { finSparkline } from "../../../lib/screen/charts/sparkline";
import { tileHtml } from "../../../lib/screen/look/figures";
import { blockHead } from "../../../lib/screen/rail-blocks";
import { revealRow } from "../../../lib/screen/reveal";
import { writeStored } from "../../../lib/storage";
import type { Part, Summary } from "../context";
import { hasRegionalDirector, type Month } from "../month/model";
import type { Targets } from "../targets";
import { drillHtml, trendHtml } from "./by-day";
import { createEditor } from "./editor";
import { createLayout } from "./layout";
import { obzvonCardHtml, targetCardHtml } from "./progress-cards";
import { setupSummaryResizer } from "./resizer";
import { ALL_SUMMARY_KPIS, figureOf, isSummed, type Kpi } from "./tiles";
import { type RailView, SUMMARY_WIDE_BLOCKS, type WideBlock } from "./wide-blocks";
import "./rail.css";

/** One broken block must not take the rail with it. */
function unlessBroken(key: string, render: () => Html, otherwise: Html): Html {
  // `render` is handed over uncalled, so that whatever it throws is thrown inside this `try`.
  // Markup built by the caller would fail before getting here.
  try {
    return render();
  } catch (error) {
    console.error("Сбой рендера блока Сводных:", key, error);
    return otherwise;
  }
}

/**
 * A summed tile can be pressed to list its days and carries the chevron; a derived one has
 * neither.
 */
function kpiHtml(kpi: Kpi, view: RailView, isOpen: boolean): Html {
  const { key, label, tone } = kpi;
  const opens = isSummed(kpi);
  const { days, todayDate } = view.month;
  // Days to come are no fall to zero.
  const elapsed = days.filter(({ date }) => date <= todayDate);
  // The figure, the sparkline and the foot are all worked out inside this function, and so under
  // the guard of `unlessBroken`. The fallback below uses nothing but the label, which cannot fail
  // in the same way.
  const render = () =>
    tileHtml({
      caption: html`${label}${opens && icon("chevron-down", "fold-mark")}`,
      icon: kpi.icon,
      tone,
      figure: figureOf(kpi, view),
      beside: finSparkline(elapsed.map(opens ? kpi.pick : kpi.spark)),
      note: dotted(kpi.foot(view)),
      press: opens ? { "data-kpi": key, "aria-expanded": String(isOpen) } : undefined,
    });
  return unlessBroken(key, render, tileHtml({ caption: label, note: "нет данных" }));
}

/**
 * As for a tile, but the fallback keeps the block's heading, so a person can tell which one
 * failed.
 */
function wideBlockHtml({ key, label, render }: WideBlock, view: RailView): Html {
  const broken = html`${blockHead(label)}<p class="dash-empty is-error">${icon("cloud-off")}Блок не построился</p>`;
  return unlessBroken(key, () => render(view), broken);
}

export function createRail(summary: Summary, { targets }: { targets: Targets }): Part {
  const { host, page } = summary;
  const {
    summaryRail: rail,
    summaryTrend,
    summaryResizer,
  } = findElements({ summaryRail: "element", summaryTrend: "element", summaryResizer: "element" });
  const layout = createLayout();
  const editor = createEditor(summary, layout, rail);
  // The tile whose days are listed, or `undefined` while the list is closed. Both the pressed look
  // of the tile and the list itself are derived from it at each paint.
  let drillKey: string | undefined;

  /** A block without content keeps its place, so that an order dragged meanwhile still names it. */
  function blocksOf(month: Month): { key: string; content: Html | undefined; marks?: Marks }[] {
    // Either may be absent. Its card then has no content, and `paint` hides the section.
    const [target, obzvon] = [targets.target(), summary.obzvon()];
    const view = {
      month,
      total: month.totals.total,
      hasRegionalDirector: hasRegionalDirector(month, host.state.cities),
      target,
    };
    // A key that belongs to no summed tile finds nothing and so opens no list. The result is the
    // very object from `ALL_SUMMARY_KPIS`, which lets the tiles below be compared with it by
    // identity.
    const drilled = ALL_SUMMARY_KPIS.filter(isSummed).find(({ key }) => key === drillKey);
    const shown = <Block extends { key: string }>(blocks: readonly Block[]) =>
      blocks.filter(({ key }) => layout.isVisible(key));
    // This is the order on the page until a person drags something, since `arrange` leaves blocks
    // it has no order for as they were given.
    return [
      ...shown(ALL_SUMMARY_KPIS).map((kpi) => ({ key: kpi.key, content: kpiHtml(kpi, view, kpi === drilled) })),
      ...shown(SUMMARY_WIDE_BLOCKS).map((block) => ({ key: block.key, content: wideBlockHtml(block, view) })),
      { key: "drill", content: drilled && drillHtml(drilled, month), marks: { id: "summaryDrill" } },
      ...shown([
        { key: "obzvon", content: obzvon && obzvonCardHtml(obzvon) },
        { key: "target", content: target && targetCardHtml(target, targets.targetFieldHtml()) },
      ]),
    ];
  }

  function paint(): void {
    // A paint in the middle of a drag would put the blocks back into the stored order under the
    // pointer. The drop repaints through `saveOrder`, so nothing is lost by waiting.
    if (summary.isCards() || rail.querySelector(`.${DRAGGED}`)) return;
    const month = summary.data();
    // Hiding a tile also closes its list. Otherwise the list would spring open again once the tile
    // is ticked back.
    if (drillKey && !layout.isVisible(drillKey)) drillKey = undefined;
    const blocks = layout.arrange(month ? blocksOf(month) : []).map(({ key, content, marks }) => {
      // `mayDrag` is asked at each paint, so turning the editor on or off shows on the blocks only
      // after one.
      const own = {
        "data-key": key,
        "data-block": key,
        draggable: editor.mayDrag() && "true",
        tabindex: editor.mayDrag() && "0",
        hidden: !content,
      };
      return html`<section class="card dash-block"${marksHtml({ ...own, ...marks })}>${content}</section>`;
    });
    patch(rail, html`${blocks}`);
    // The bars above the table are no block of the layout: they can be neither hidden nor dragged,
    // and are emptied when there is no month.
    patch(summaryTrend, month ? trendHtml(month) : html``);
  }

  // A press on the open tile closes its list, and a press on another moves the list there: «net»
  // twice ends with nothing open. While the editor is on, presses are ignored, as the tiles are
  // then there to be arranged.
  function drillInto(key: string | undefined): void {
    if (editor.isOn()) return;
    drillKey = key === drillKey ? undefined : key;
    paint();
    // Comes after `paint`, since a section that is still hidden cannot be scrolled to.
    if (drillKey) rail.querySelector("#summaryDrill")?.scrollIntoView({ behavior: "smooth", block: "nearest" });
  }

  // The focus moves first: the selector needs `drillKey` before it is cleared, and the close
  // button that was pressed goes away with the paint.
  function closeDrill(): void {
    rail.querySelector<HTMLElement>(`[data-kpi="${drillKey}"]`)?.focus();
    drillKey = undefined;
    paint();
  }

  setupSummaryResizer(page, summaryResizer);
  // Names stand for data attributes: `data-kpi="net"` calls `drillInto("net")`. The memo is stored
  // on each input, under the key that its field carries.
  bindActions(host, page, {
    click: {
      kpi: drillInto,
      "drill-close": closeDrill,
      "trend-day": (date) => revealRow(page.querySelector(`#summaryTable tr[data-date="${CSS.escape(date)}"]`)),
    },
    input: { "note-key": (key, field) => writeStored(key, field.value) },
  });

  return {
    paint,
    // Leaves `drillKey` and the stored layout as they are.
    reset() {
      editor.close();
      globals.ensureRailToggles();
    },
  };
}
