import type { BlockRailPrefs } from "../../contracts/layout";
import { closest } from "../../lib/dom/dom";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { blockListHtml, readBlockPrefs, sortByDragging, withBlockShown } from "../../lib/screen/block-manager";
import { writeStoredJson } from "../../lib/storage";

const STORAGE_KEY = "tq:band";

const BAND_BLOCKS = [
  { key: "plan", title: "План" },
  { key: "revenue", title: "Сбор" },
  { key: "exits", title: "Выходы" },
  { key: "hours", title: "Часы" },
  { key: "average", title: "Средний сбор" },
  { key: "net", title: "Чистыми" },
  { key: "admin", title: "Админ" },
  { key: "regional", title: "Регионал" },
  { key: "regionalDirector", title: "Рег. директор" },
  { key: "transfer", title: "Отправка" },
];

function bandPrefs(): BlockRailPrefs {
  return readBlockPrefs(STORAGE_KEY, BAND_BLOCKS);
}

function blocksOnPage(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(".summary-band > [data-mblock]")];
}

function applyBandPrefs(): void {
  const { hidden, order } = bandPrefs();
  const blocks = blocksOnPage();
  // A class, for `hidden` already says whether the city has a regional director.
  for (const block of blocks) block.classList.toggle("is-off", hidden.includes(block.dataset.mblock ?? ""));
  for (const key of order) {
    const block = blocks.find(({ dataset }) => dataset.mblock === key);
    block?.parentElement?.append(block);
  }
}

function paintManager(popover: HTMLElement): void {
  const blocks = blocksOnPage().flatMap(({ dataset }) => BAND_BLOCKS.filter(({ key }) => key === dataset.mblock));
  patch(
    popover,
    html`<div class="blocks-head"><b>Блоки сводки</b></div>${blockListHtml(blocks, bandPrefs().hidden)}
      <div class="blocks-actions"><button class="btn btn-sm" type="button" data-rblocks-showall>Показать все</button></div>`,
  );
}

function wireEditor(button: HTMLElement, popover: HTMLElement, band: Element): void {
  function setOpen(open: boolean): void {
    popover.hidden = !open;
    band.classList.toggle("band-editing", open);
    if (open) paintManager(popover);
  }

  function saveBandPrefs(prefs: BlockRailPrefs): void {
    writeStoredJson(STORAGE_KEY, prefs);
    applyBandPrefs();
    paintManager(popover);
  }

  button.addEventListener("click", (event) => {
    event.stopPropagation();
    setOpen(Boolean(popover.hidden));
  });
  popover.addEventListener("change", (event) => {
    const box = closest<HTMLInputElement>(event, "[data-rblock-key]");
    if (box) saveBandPrefs(withBlockShown(bandPrefs(), box.dataset.rblockKey ?? "", box.checked));
  });
  popover.addEventListener("click", (event) => {
    if (closest(event, "[data-rblocks-showall]")) saveBandPrefs({ ...bandPrefs(), hidden: [] });
  });
  sortByDragging(popover, "data-bk", (order) => saveBandPrefs({ ...bandPrefs(), order }));
  document.addEventListener("click", (event) => {
    if (!popover.hidden && !event.composedPath().includes(popover)) setOpen(false);
  });
}

export function setupBandEditor(): void {
  const button = document.getElementById("bandBlocksBtn");
  const popover = document.getElementById("bandBlocksPop");
  const band = document.querySelector(".summary-band");
  if (!button || !popover || !band || button.dataset.wired) return;
  button.dataset.wired = "1";
  wireEditor(button, popover, band);
  applyBandPrefs();
}
