import type { CityDuel, PhotographerDuel } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";

/** The duels are filtered and sorted already. */
export function duelCenterHtml(duels: readonly PhotographerDuel[]): Html {
  return html`<section>${duels.length}</section>`;
}

export function cityDuelsPanelHtml(duels: readonly CityDuel[]): Html {
  return html`<section>${duels.length}</section>`;
}
