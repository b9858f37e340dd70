// Which panels the director sees, and in which order. While «Блоки» is open the panels themselves can be moved too.

import type { Host } from "../../../../contracts/host";
import type { Html } from "../../../../contracts/html";
import type { BlockRailPrefs } from "../../../../contracts/layout";
import { onAttention } from "../../../../lib/dom/dom";
import { findElements } from "../../../../lib/dom/elements";
import { html } from "../../../../lib/dom/html";
import { classes, marksHtml } from "../../../../lib/dom/marks";
import { patch, patchList } from "../../../../lib/dom/patch";
import { bindActions } from "../../../../lib/screen/actions";
import {
  blockListHtml,
  DRAGGED,
  inStoredOrder,
  readBlockPrefs,
  sortByDragging,
  withBlockShown,
} from "../../../../lib/screen/block-manager";
import { writeStored, writeStoredJson } from "../../../../lib/storage";
import { packPanels, watchSizes } from "./packing";

/**
 * Order and hidden keys are stored together under this one key.
 */
const STORAGE_KEY = "tq:dir:an:blocks";

interface Block {
  key: string;
  title: string;
  isWide?: boolean;
  /**
   * Undefined means there is nothing to show now; the block keeps its element and its place in the
   * order.
   */
  content: Html | undefined;
}

/**
 * Two kinds of hiding meet here. A block without content gets the hidden attribute, while one the
 * person switched off gets a class and loses its content. The element stays in both cases, so its
 * place is not lost.
 */
function blockHtml({ key, title, isWide, content }: Block, isHidden: boolean, isEditing: boolean): Html {
  const marks = {
    class: classes("dirb-an-block", isWide && "is-wide", isHidden && "an-user-hidden", isEditing && "is-editing"),
    hidden: !content,
    draggable: isEditing && "true",
  };
  const controls = html`<div class="dash-controls">
    <span class="blocks-grip" aria-hidden="true">⋮⋮</span><b>${title}</b>
    <button class="btn btn-quiet btn-sm btn-icon" type="button" data-anblock-hide="${key}"
      title="Скрыть блок" aria-label="Скрыть блок">✕</button>
  </div>`;
  // The id is the block's key, and dragging in the row reads the order from it. Controls are drawn
  // only while editing, and only for a block that has content and is not switched off.
  return html`<div id="${key}"${marksHtml(marks)}>${content && !isHidden && [isEditing && controls, content]}</div>`;
}

function managerHtml(blocks: readonly Block[], hidden: readonly string[]): Html {
  // Counts what the person has not hidden, including blocks with no data: 13 blocks with 2 hidden
  // give 11/13. The note on an empty block explains why a ticked one is not seen.
  const shown = blocks.filter(({ key }) => !hidden.includes(key));
  const items = blocks.map((block) => ({
    ...block,
    note: !block.content && shown.includes(block) ? "сейчас нет данных — блок скрыт сам" : "",
  }));
  return html`<div class="blocks-head"><b>Блоки аналитики</b><span class="blocks-count">${shown.length}/${blocks.length}</span></div>
    ${blockListHtml(items, hidden, "Галочка — показать/скрыть; тяни ⋮⋮ — порядок (можно и сами блоки).")}
    <div class="blocks-actions">
      <button class="btn btn-sm" type="button" data-anblocks-showall>Показать все</button>
      <button class="btn btn-sm" type="button" data-anblocks-reset>Сбросить порядок</button>
    </div>`;
}

/** `blocksNow` gives all the blocks in their usual order. */
export function createArrangement(host: Pick<Host, "toast" | "signal">, blocksNow: () => Block[]) {
  const { signal } = host;
  const elements = findElements({ dirbAnalyticsRow: "element", dirbAnBlocksBtn: "button", dirbAnBlocksPop: "element" });
  const { dirbAnalyticsRow: row, dirbAnBlocksBtn: button, dirbAnBlocksPop: popover } = elements;
  // Reads storage at each call, so every change is built on what was saved last and not on a copy
  // from an earlier paint.
  const prefs = () => readBlockPrefs(STORAGE_KEY, []);
  // The markup of the last paint. Empty means that nothing has been painted yet.
  let painted = "";

  function paint(): void {
    // A live repaint in the middle of a drag would put the dragged block back.
    if ([row, popover].some((list) => list.querySelector(`.${DRAGGED}`))) return;
    const { order, hidden } = prefs();
    const blocks = inStoredOrder(blocksNow(), order);
    // The popover's visibility is the editing state; there is no separate flag to keep in step
    // with it.
    const items = blocks.map((block) => ({
      key: block.key,
      content: blockHtml(block, hidden.includes(block.key), !popover.hidden),
    }));
    patchList(row, items);
    if (!popover.hidden) patch(popover, managerHtml(blocks, hidden));
    const markup = items.map(({ content }) => content.markup).join("");
    // Has to follow patchList, because watchSizes observes just the children that exist when it is
    // called. The check keeps later paints from adding further observers.
    if (!painted) watchSizes(row, signal);
    // Packing clears heights and measures the panels again, which is wasted work when a repaint
    // has changed nothing. Size changes without new markup are left to the observer.
    if (markup !== painted) packPanels(row);
    painted = markup;
  }

  // Storage comes first: paint takes its order and hidden keys from there, so the reverse would
  // draw the old arrangement.
  function save(next: BlockRailPrefs): void {
    writeStoredJson(STORAGE_KEY, next);
    paint();
  }

  function reset(): void {
    writeStored(STORAGE_KEY, null);
    paint();
  }

  function setEditing(isEditing: boolean): void {
    // Nothing to do if the state is already the wanted one. Events outside the blocks call this
    // even with the popover closed, and each would otherwise cause a repaint.
    if (isEditing === !popover.hidden) return;
    // Must change before paint, which reads it to decide on the controls and the manager.
    popover.hidden = !isEditing;
    button.setAttribute("aria-expanded", String(isEditing));
    paint();
  }

  function closeFromOutside(event: Event): void {
    // The path is fixed when the event is dispatched, so a button that a repaint has since removed
    // still counts as inside. Looking for it in the current tree would close the editor after such
    // a click.
    const path = event.composedPath();
    if (![row, button, popover].some((own) => path.includes(own))) setEditing(false);
  }

  function closeOnEscape({ key }: KeyboardEvent): void {
    // Without the second check, Escape pressed anywhere would pull the focus to the button. When
    // the editor does close, the focus goes there because the popover that may have held it is now
    // hidden.
    if (key !== "Escape" || popover.hidden) return;
    setEditing(false);
    button.focus();
  }

  // Spreads the stored prefs first, so that a new order leaves the hidden keys as they are.
  const saveOrder = (order: string[]) => save({ ...prefs(), order });
  // The same order can be changed in two lists: the manager names its items by data-bk, the row of
  // panels by id. Both give block keys to one saveOrder.
  sortByDragging(popover, "data-bk", saveOrder);
  sortByDragging(row, "id", saveOrder, paint);
  bindActions(host, popover, {
    click: { "anblocks-showall": () => save({ ...prefs(), hidden: [] }), "anblocks-reset": reset },
    change: { "rblock-key": (key, box) => save(withBlockShown(prefs(), key, box.matches(":checked"))) },
  });
  // The hide button sits in the panel and not in the popover, so the row needs a binding of its
  // own.
  bindActions(host, row, { click: { "anblock-hide": (key) => save(withBlockShown(prefs(), key, false)) } });
  button.addEventListener("click", () => setEditing(Boolean(popover.hidden)), { signal });
  onAttention(closeFromOutside, { signal });
  document.addEventListener("keydown", closeOnEscape, { signal });

  return { paint, stopEditing: () => setEditing(false) };
}
