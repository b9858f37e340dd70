import type { CityDuel, PhotographerDuel } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";

/** The city's own duels of every status; nothing when none is live. */
export function workdayActiveDuelBannerHtml(photo: readonly PhotographerDuel[], city: readonly CityDuel[]): Html {
  return html`<section hidden>${photo.length + city.length}</section>`;
}
