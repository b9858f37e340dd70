/*
 * Draws a column of blocks and lets the user hide and sort them, in a popover or on the blocks
 * themselves. Each edit takes one path: `change` stores the new choice, redraws the popover and
 * renders the rail, which reads the choice back from storage. Elements are looked up by selector
 * when they are needed, so a rail object outlives a redrawn screen. Notes inside blocks bypass
 * that path and are stored letter by letter.
 */
import type { Html } from "../../contracts/html";
import type { BlockRail, BlockRailConfig, BlockRailPrefs, RailBlock } from "../../contracts/layout";
import { closest, onAttention } from "../../lib/dom/dom";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import {
  blockListHtml,
  DRAGGED,
  inStoredOrder,
  readBlockPrefs,
  sortByDragging,
  withBlockShown,
} from "../../lib/screen/block-manager";
import { evenRowsHtml } from "../../lib/screen/look/even-rows";
import { readStored, writeStored, writeStoredJson } from "../../lib/storage";

/** One broken block must not take the rail with it. */
function contentOf<Data>(block: RailBlock<Data>, data: Data): Html | undefined {
  try {
    const content = block.render(data);
    // Content of nothing but spaces counts as none, just like a block that throws. Such a block is
    // left out of the rail, or says «Нет данных» while the rail is edited.
    return String(content).trim() ? content : undefined;
  } catch {
    return undefined;
  }
}

function blockHtml({ key, title }: { key: string; title: string }, content: Html | undefined, editing: boolean): Html {
  // The block's own markup decides this: "beta-hero" anywhere in it is enough. Missing content
  // turns into the string "undefined", which does not match.
  const hero = String(content).includes("beta-hero");
  const controls = html`<div class="dash-controls">
    <span class="blocks-grip" aria-hidden="true">⋮⋮</span><b>${title}</b>
    <button class="btn btn-quiet btn-sm btn-icon" type="button" data-block-hide="${key}"
      title="Скрыть блок" aria-label="Скрыть блок">✕</button>
  </div>`;
  return html`<section class="dash-block${editing && " is-editing"}${hero && " dash-block--hero"}"
    data-rblock="${key}" data-key="${key}" ${editing && html`draggable="true"`}
    >${editing && controls}${content ?? html`<p class="dash-empty">Нет данных</p>`}</section>`;
}

function managerHtml<Data>(config: BlockRailConfig<Data>, { hidden, order }: BlockRailPrefs): Html {
  // Counted from the configured blocks, so a stored key that no longer exists changes nothing. A
  // block without content counts as shown: of five blocks with three hidden it says 2/5.
  const shown = config.blocks.filter((block) => !hidden.includes(block.key)).length;
  return html`<div class="blocks-head">
      <b>${config.title ?? "Блоки"}</b><span class="blocks-count">${shown}/${config.blocks.length}</span>
    </div>
    <input class="input" type="search" data-blocks-search placeholder="Поиск блока…" aria-label="Поиск блока">
    ${blockListHtml(inStoredOrder(config.blocks, order), hidden)}
    <div class="blocks-actions">
      <button class="btn btn-sm" type="button" data-rblocks-showall>Показать все</button>
      <button class="btn btn-sm" type="button" data-rblocks-hideall>Скрыть все</button>
    </div>`;
}

function filterManager(popover: Element, query: string): void {
  const wanted = query.trim().toLowerCase();
  for (const item of popover.querySelectorAll<HTMLElement>("[data-bk]")) {
    // An empty query is part of every title and brings all items back. An item without a title
    // stays hidden.
    item.hidden = !item.querySelector("b")?.textContent?.toLowerCase().includes(wanted);
  }
}

/** What another device has written in an open note stands in it as well, or the next letter typed here would take it away. */
function showStoredNotes(): void {
  for (const note of document.querySelectorAll<HTMLTextAreaElement>("[data-note-key]")) {
    const text = readStored(note.dataset.noteKey ?? "") ?? "";
    // Setting a value moves the caret even if the text is the same, so notes that already agree
    // are left alone.
    if (note.value === text) continue;
    const { selectionStart, selectionEnd } = note;
    note.value = text;
    // The new text has put the caret at its end. The old positions are restored, and the browser
    // cuts them down if the text is now shorter.
    note.setSelectionRange(selectionStart, selectionEnd);
  }
}

addEventListener("tarkel-user-prefs-hydrated", showStoredNotes);

/** How each editor that is open is closed. */
const openEditors = new Set<() => void>();

/** As a press beside them does: a navigation that no press made would leave the last screen's open. */
export function closeBlockEditors(): void {
  // A closing editor takes itself out of the set during this loop, which a Set allows without
  // skipping the others.
  for (const close of openEditors) close();
}

export function makeBlockRail<Data>(config: BlockRailConfig<Data>): BlockRail<Data> {
  const find = (selector: string) => document.querySelector<HTMLElement>(selector);
  const prefs = () => readBlockPrefs(config.persistKey, config.blocks);
  // The popover's `hidden` is the only record of whether the rail is being edited. Without a
  // popover the answer is no.
  const isEditing = () => find(config.popSel)?.hidden === false;
  // The page's listeners are added once for each rail object, however many times `setup` runs.
  let watchesPage = false;
  // Wrapped in an object, so that data which is itself undefined still counts as having been
  // rendered.
  let latest: { data: Data } | undefined;

  function render(data: Data): void {
    latest = { data };
    const rail = find(config.railSel);
    // A redraw would pull the dragged block from under the pointer. The data is already kept in
    // `latest`, so a later render can still use it.
    if (!rail || rail.querySelector(`.${DRAGGED}`)) return;
    const { hidden, order } = prefs();
    const editing = isEditing();
    const blocks = inStoredOrder(config.blocks, order)
      .filter((block) => !hidden.includes(block.key))
      .flatMap((block) => {
        const content = contentOf(block, data);
        return content || editing ? blockHtml(block, content, editing) : [];
      });
    // Blocks that are being sorted are neighbours.
    patch(rail, !editing && rail.matches(".tile-strip") ? evenRowsHtml(blocks) : html`${blocks}`);
  }

  function renderAgain(): void {
    // Fresh data goes before remembered data. With no source and no render so far, nothing
    // happens.
    if (config.getData) render(config.getData());
    else if (latest) render(latest.data);
  }

  function change(next: BlockRailPrefs): void {
    // Storing comes first, because the render at the end reads the choice from storage and would
    // otherwise draw the old one.
    writeStoredJson(config.persistKey, next);
    patch(find(config.popSel), managerHtml(config, next));
    renderAgain();
  }

  // One function for the life of the rail: the set can only delete the same function that was
  // added.
  const stopEditing = () => setEditing(false);

  function setEditing(editing: boolean): void {
    const popover = find(config.popSel);
    if (!popover) return;
    // Set before the render below, which asks `isEditing` whether to draw grips and hide buttons.
    popover.hidden = !editing;
    find(config.btnSel)?.setAttribute("aria-expanded", String(editing));
    // Emptying the popover also drops the search text, so the next opening starts with the full
    // list.
    popover.replaceChildren();
    if (editing) patch(popover, managerHtml(config, prefs()));
    openEditors[editing ? "add" : "delete"](stopEditing);
    renderAgain();
  }

  function watchPage(): void {
    watchesPage = true;
    onAttention((event) => {
      if (!isEditing()) return;
      // The path is fixed when the event is sent, so it still names the rail or popover even if a
      // redraw has since removed the pressed element.
      const path = event.composedPath();
      const own = [config.popSel, config.btnSel, config.railSel].map(find);
      if (!own.some((element) => element && path.includes(element))) setEditing(false);
    });
    document.addEventListener("keydown", (event) => {
      if (event.key !== "Escape" || !isEditing()) return;
      setEditing(false);
      // Only Escape hands the focus back to the button; a press elsewhere has its own target.
      find(config.btnSel)?.focus();
    });
  }

  // The listeners sit on the popover itself, so they go on working when its content is redrawn
  // after each change.
  function wireManager(popover: HTMLElement): void {
    popover.addEventListener("change", (event) => {
      const box = closest<HTMLInputElement>(event, "[data-rblock-key]");
      if (box) change(withBlockShown(prefs(), box.dataset.rblockKey ?? "", box.checked));
    });
    popover.addEventListener("input", (event) => {
      const search = closest<HTMLInputElement>(event, "[data-blocks-search]");
      if (search) filterManager(popover, search.value);
    });
    popover.addEventListener("click", (event) => {
      if (closest(event, "[data-rblocks-showall]")) change({ ...prefs(), hidden: [] });
      if (closest(event, "[data-rblocks-hideall]")) change({ ...prefs(), hidden: config.blocks.map(({ key }) => key) });
    });
    sortByDragging(popover, "data-bk", (order) => change({ ...prefs(), order }));
  }

  function wireRail(rail: HTMLElement): void {
    rail.addEventListener("click", (event) => {
      const key = closest(event, "[data-block-hide]")?.dataset.blockHide;
      if (key === undefined) return;
      event.stopPropagation();
      change(withBlockShown(prefs(), key, false));
    });
    rail.addEventListener("input", (event) => {
      const note = closest<HTMLTextAreaElement>(event, "[data-note-key]");
      // Written directly and not through `change`, so typing causes no redraw under the caret.
      if (note?.dataset.noteKey) writeStored(note.dataset.noteKey, note.value);
    });
    sortByDragging(rail, "data-rblock", (order) => change({ ...prefs(), order }));
  }

  function setup(): void {
    const [button, popover, rail] = [config.btnSel, config.popSel, config.railSel].map(find);
    // If one of the three is missing, nothing is marked as wired and a later call tries again.
    if (!button || !popover || !rail) return;
    if (!watchesPage) watchPage();
    // The mark goes with the button element, so a newly drawn screen is wired afresh. It speaks
    // for the popover and rail too, so all three have to be replaced together.
    if (button.dataset.railWired) return;
    button.dataset.railWired = "1";
    button.addEventListener("click", (event) => {
      event.stopPropagation();
      setEditing(!isEditing());
    });
    wireManager(popover);
    wireRail(rail);
  }

  return { render, setup };
}
