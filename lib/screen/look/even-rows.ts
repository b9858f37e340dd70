import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";

/** Where they don't fit in one row, each half has a row of its own, and may halve again: the last never stands alone. */
export function evenRowsHtml(tiles: readonly Html[]): Html {
  if (tiles.length < 3) return html`${tiles}`;
  const middle = Math.floor(tiles.length / 2);
  const halves = [tiles.slice(0, middle), tiles.slice(middle)];
  return html`${halves.map((half) => html`<div class="tile-half" style="--tiles:${half.length}">${evenRowsHtml(half)}</div>`)}`;
}
