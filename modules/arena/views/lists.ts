// The two halves of the arena. Their duels are filtered and sorted already.
import type { CityDuel, PhotographerDuel } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { cityDuelCardHtml } from "./city-cards";
import { duelCardHtml } from "./photographer-cards";

/**
 * `kind` becomes the section's key as well as its mark, so the two halves must differ in it.
 * `none` is the title shown in place of the cards.
 */
interface Half {
  kind: "photo" | "city";
  kicker: string;
  title: string;
  line: string;
  none: string;
}

const PHOTOGRAPHERS: Half = {
  kind: "photo",
  kicker: "Один на один и группы",
  title: "Фотографы",
  line: "От двух до пяти фотографов · ставка из личной ЗП",
  none: "Фотографов по этому фильтру нет",
};

const CITIES: Half = {
  kind: "city",
  kicker: "Городская лига",
  title: "Города",
  line: "От двух до тринадцати городов · руководители подтверждают условия",
  none: "Городов по этому фильтру нет",
};

/**
 * The heading stays even when there are no cards, and the empty panel takes only their place.
 */
function halfHtml({ kind, kicker, title, line, none }: Half, cards: readonly Html[]): Html {
  const empty = emptyHtml({ icon: "search-x", title: none, text: "Сбрось фильтр или создай новый вызов." });
  return html`<section class="stack duel-half" data-key="${kind}" data-arena-kind="${kind}">
    <header class="duel-half-head"><h2>${title}</h2><span class="note">${line}</span><span class="note push">${kicker}</span></header>
    ${cards.length > 0 ? html`<div class="duel-cards">${cards}</div>` : html`<div class="panel">${empty}</div>`}
  </section>`;
}

/**
 * The card function is handed straight to `map`, which also passes the index and the array. If it
 * ever gains a second parameter, wrap the call, or that parameter will receive the index.
 */
export function duelCenterHtml(duels: readonly PhotographerDuel[]): Html {
  return halfHtml(PHOTOGRAPHERS, duels.map(duelCardHtml));
}

/**
 * The same holds here for the city card: it must go on taking the duel alone.
 */
export function cityDuelsPanelHtml(duels: readonly CityDuel[]): Html {
  return halfHtml(CITIES, duels.map(cityDuelCardHtml));
}
