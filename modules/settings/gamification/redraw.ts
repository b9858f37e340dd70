// Two people edit the same lists: rows are known by what they are called, so that each finds its own again.
import type { GamifConfig } from "../../../contracts/gamif-config";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { isUntouched, takeAsDrawn } from "../../../lib/dom/patch-fields";
import { leaderboardMemes } from "../../../lib/screen/memes/memes";
import { text } from "./collect";
import { editorHtml } from "./panes";

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const ROW = "[data-gamif-row]";

/** Also when the markup is the same as last time: the person has typed into it since. */
export function paintAnew(element: Element | null | undefined, content: Html): void {
  paint(element, html``);
  paint(element, content);
  if (element) leaderboardMemes.hydrate(element);
}

const controlsOf = (within: Element) => within.querySelectorAll<Control>("[data-gamif-field]");
const rowsOf = (grid: Element) => [...grid.querySelectorAll<HTMLElement>(ROW)];

const titleOf = (row: HTMLElement) => text(row, "label") || text(row, "day");

function keyOf(row: HTMLElement, taken: ReadonlyMap<string, HTMLElement>): string {
  let key = `${row.dataset.gamifRow} ${row.dataset.code || titleOf(row)}`;
  while ((taken.get(key) ?? row) !== row) key += "_";
  return key;
}

function nameRow(row: HTMLElement, taken: Map<string, HTMLElement>): void {
  const key = keyOf(row, taken);
  taken.set(key, row);
  row.dataset.key = key;
  row.setAttribute("aria-label", titleOf(row));
  for (const control of controlsOf(row)) control.name = `${key} ${control.dataset.gamifField}`;
}

const isTyped = (row: Element) => [...controlsOf(row)].some((control) => !isUntouched(control));

export function createEditor(grid: HTMLElement) {
  /** As the record has them. */
  let drawn = new Map<string, HTMLElement>();
  const isNew = (row: HTMLElement) => drawn.get(row.dataset.key ?? "") !== row;

  return {
    /** With `keepsRows` the lists keep what the person has added, changed or deleted in them. */
    draw(config: GamifConfig, keepsRows: boolean): void {
      const own = keepsRows ? rowsOf(grid).filter((row) => isNew(row) || isTyped(row)) : [];
      const deleted = keepsRows ? [...drawn].filter(([, row]) => !row.isConnected) : [];
      paintAnew(grid, editorHtml(config));
      for (const control of controlsOf(grid)) control.name = control.dataset.gamifField ?? "";
      drawn = new Map();
      for (const row of rowsOf(grid)) nameRow(row, drawn);
      for (const [key] of deleted) drawn.get(key)?.remove();
      for (const row of own) {
        if (drawn.has(row.dataset.key ?? "")) continue;
        controlsOf(row).forEach(takeAsDrawn);
        grid.querySelector(`[data-gamif-rows="${row.dataset.gamifRow}"]`)?.append(row);
      }
    },
    /** A row that the record lacks is called by what is typed into it. */
    nameNewRow(place: Element): void {
      const row = place.closest<HTMLElement>(ROW);
      if (row && isNew(row))
        nameRow(
          row,
          new Map([...rowsOf(grid).map((each): [string, HTMLElement] => [each.dataset.key ?? "", each]), ...drawn]),
        );
    },
  };
}
