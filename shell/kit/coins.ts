// The coin that stands in the place of the rouble for who has chosen it.
import { html } from "../../lib/dom/html";
import { findUnits, unitName } from "./coin-words";

const COIN_IMAGE = "/assets/img/pix-coin.png?v=1206";
const UNTOUCHED =
  "script, style, code, pre, textarea, [contenteditable]:not([contenteditable=false]), [data-i18n-skip], [data-currency-words]";

let isOn = false;

/** The text node that a coin was cut out of. Translation remembers its Russian source by that very node. */
const decorations = new WeakMap<Element, { original: Text; pieces: ChildNode[] }>();

export const coinsAreShown = () => isOn;

/** Whoever switches them on has the page translated anew. */
export function showCoins(on: boolean): void {
  isOn = on;
  if (!on) restoreText(document);
}

/** For what cannot hold a picture: the coin's word in place of each unit. */
export function withCoinWords(value: string, element?: Element | null): string {
  if (!isOn || element?.closest(UNTOUCHED)) return value;
  return findUnits(value).reduceRight(
    (result, { start, end, unit }) =>
      result.slice(0, start) + unitName(value.slice(0, start), unit) + result.slice(end),
    value,
  );
}

/** The unit as written stays the element's text, so that copying and export see roubles. */
function createCoin(unit: string, word: string): HTMLElement {
  const coin = Object.assign(document.createElement("span"), { className: "tarkel-currency-unit", title: "Пиксы" });
  coin.setAttribute("data-i18n-skip", "");
  coin.setAttribute("role", "img");
  coin.setAttribute("aria-label", word);
  coin.innerHTML =
    html`<img src="${COIN_IMAGE}" alt="" width="24" height="24" decoding="async" draggable="false"><span class="tarkel-currency-unit__name" aria-hidden="true">${unit}</span>`.markup;
  coin.firstChild?.addEventListener("error", () => coin.classList.add("is-text"));
  return coin;
}

export function decorateText(node: Text): void {
  const { data, parentElement } = node;
  const units = isOn ? findUnits(data) : [];
  if (!units.length || !parentElement || parentElement.closest(UNTOUCHED)) return;

  if (parentElement.closest("select, option, svg")) {
    // An option without a value sends its text.
    const option = parentElement.closest("option");
    option?.setAttribute("value", option.value);
    node.data = withCoinWords(data);
    return;
  }

  const pieces = units.flatMap(({ start, unit }, index) => [
    new Text(data.slice(units[index - 1]?.end ?? 0, start)),
    createCoin(unit, unitName(data.slice(0, start), unit)),
  ]);
  pieces.push(new Text(data.slice(units.at(-1)?.end)));
  for (const piece of pieces) if (piece instanceof Element) decorations.set(piece, { original: node, pieces });
  node.replaceWith(...pieces);
}

/** Takes the coins under `root` out again, so that each amount and its unit are one text. */
export function restoreText(root: ParentNode): void {
  for (const coin of root.querySelectorAll(".tarkel-currency-unit")) {
    const parent = coin.parentNode;
    if (!parent) continue;
    const { original, pieces = [] } = decorations.get(coin) ?? {};
    const shown = pieces.map((piece) => (piece.parentNode === parent ? piece.textContent : "")).join("");
    if (original?.data === shown) {
      coin.before(original);
      for (const piece of pieces) if (piece.parentNode === parent) piece.remove();
    } else {
      // A screen has copied the coin or rewritten the text beside it: what stands on the page holds.
      coin.replaceWith(coin.textContent ?? "");
      parent.normalize();
    }
  }
}
