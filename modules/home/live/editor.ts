// The editor of the live board's blocks: ticks in a popover, and dragging on the board itself.

import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { onAttention } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { sortByDragging } from "../../../lib/screen/block-manager";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";
import { HOME_BLOCKS, type HomeBlocksPrefs, parseBlocksPrefs, withRowOrder } from "./arrangement";

/**
 * Saved arrangements are found by this key; under another one, people would be back to the default
 * board.
 */
const BLOCKS_KEY = "tq:home:blocks";
/**
 * The first of each pair has to match a `sec` of `HOME_BLOCKS`: a block whose `sec` is not here
 * would get no tick box.
 */
const GROUPS = [
  ["kpi", "KPI-сводка"],
  ["ops", "Здоровье сети"],
  ["solo", "Прочее"],
] as const;

function managerHtml({ hidden }: HomeBlocksPrefs): Html {
  const groups = GROUPS.map(
    ([group, heading]) =>
      html`<li class="caption tn-group">${heading}</li>${HOME_BLOCKS.filter(({ sec }) => sec === group).map(
        ({ key, title }) => html`<li class="blocks-item"><label class="choice">
        <input class="check" type="checkbox" data-hblock-key="${key}" ${!hidden.includes(key) && "checked"}><b>${title}</b>
      </label></li>`,
      )}`,
  );
  return html`<b>Блоки Главной</b>
    <p class="note">Галочкой показать/скрыть; перетаскивай плитки на дашборде.</p>
    <ul class="blocks-list">${groups}</ul>
    ${buttonHtml({ label: "Показать все", isSmall: true, marks: { "data-hblocks-reset": true } })}`;
}

/**
 * Needs the four elements on the page. The caller gets `prefs` and `isEditing` to paint the board
 * by, and its `repaint` runs after each save and each change of the editing mode.
 */
export function setupHomeBlocks(host: Host, repaint: () => void) {
  const {
    homeBlocksBtn: button,
    homeBlocksPop: popover,
    tnKpi,
    tnOps,
  } = findElements({
    homeBlocksBtn: "button",
    homeBlocksPop: "element",
    tnKpi: "element",
    tnOps: "element",
  });
  const { signal } = host;
  /** What a full storage refused holds for this page all the same. */
  let unstored: HomeBlocksPrefs | undefined;

  const prefs = () => unstored ?? parseBlocksPrefs(readStoredJson(BLOCKS_KEY));
  // The popover's `hidden` is the only record of the mode, so `setEditing` changes it before it
  // repaints.
  const isEditing = () => !popover.hidden;

  function save(next: HomeBlocksPrefs): void {
    // A successful write clears the copy in memory; left there, it would go on hiding what is
    // stored.
    unstored = writeStoredJson(BLOCKS_KEY, next) ? undefined : next;
    patch(popover, managerHtml(next));
    repaint();
  }

  function setEditing(isOn: boolean): void {
    // Clicks outside and Escape come here with the editor closed too, and must not repaint the
    // board each time.
    if (isOn === isEditing()) return;
    popover.hidden = !isOn;
    button.ariaExpanded = String(isOn);
    if (isOn) patch(popover, managerHtml(prefs()));
    repaint();
  }

  function toggleBlock(key: string): void {
    const { hidden, order } = prefs();
    // Only `hidden` changes. With "ops.lag" hidden, toggling it leaves an empty list, and toggling
    // "kpi.plan" instead gives both. The order is kept, so the block returns to its place.
    save({ order, hidden: hidden.includes(key) ? hidden.filter((other) => other !== key) : [...hidden, key] });
  }

  function closeFromOutside(event: Event): void {
    const path = event.composedPath();
    // The path is fixed when the event is sent, so a target that a patch has since removed still
    // counts as inside. Both rows count as inside because tiles are dragged there, and the button
    // because its own click does the closing.
    if (![button, popover, tnKpi, tnOps].some((part) => path.includes(part))) setEditing(false);
  }

  button.addEventListener("click", () => setEditing(!isEditing()), { signal });
  onAttention(closeFromOutside, { signal });
  document.addEventListener("keydown", ({ key }) => key === "Escape" && setEditing(false), { signal });
  // The reset saves empty preferences, which drops the dragged order along with the hidden blocks.
  bindActions(host, popover, {
    change: { "hblock-key": toggleBlock },
    click: { "hblocks-reset": () => save(parseBlocksPrefs({})) },
  });
  // `prefs()` is read when the drag ends, so ticks changed since the setup are kept.
  sortByDragging(tnKpi, "data-hblock", (keys) => save(withRowOrder(prefs(), "kpi", keys)));
  sortByDragging(tnOps, "data-hblock", (keys) => save(withRowOrder(prefs(), "ops", keys)));

  return { prefs, isEditing, close: () => setEditing(false) };
}
