// Where an instant photo is sold, and each city's own terms. An empty field takes the network's value.
import type {
  AddonCatalogCity,
  AddonCitySettingInput,
  AddonTerms,
  CatalogueProduct,
} from "../../contracts/addon-catalogue";
import type { Html } from "../../contracts/html";
import { html, typed } from "../../lib/dom/html";
import { marksHtml } from "../../lib/dom/marks";
import { termsBy } from "../../lib/domain/addon-catalogue";
import type { Fields } from "../../lib/screen/form-fields";
import { DEFAULT_CITY } from "../../lib/settings";
import { readTerm, termText } from "./terms";

/**
 * The order here is the order of the fields in each city's row. `as const` keeps the terms as
 * literal types, so that they can index the settings.
 */
const COLUMNS = [
  ["cost_minor", "Себест."],
  ["recommended_price_minor", "Цена"],
  ["alert_price_minor", "Алерт"],
  ["commission_pct", "Фотографу"],
] as const;

/**
 * The percentage is left out because it is the same in any currency.
 */
const PRICES = COLUMNS.map(([term]) => term).filter((term) => term !== "commission_pct");

interface CityGrid {
  cities: readonly AddonCatalogCity[];
  product: CatalogueProduct | undefined;
  /** The form as it is typed now; nothing before the grid's own fields are in it. */
  typedIn: Fields | undefined;
  /**
   * The network's values as text, shown as placeholders in the cities' empty fields.
   */
  network: Record<keyof AddonTerms, string>;
}

/**
 * The city's code keeps its fields apart from the network's in the same form: "primorsk
 * cost_minor" beside plain "cost_minor".
 */
const nameOf = (code: string, field: string) => `${code} ${field}`;

function rowHtml(
  { code, title, country_code, currency_code }: AddonCatalogCity,
  { product, typedIn, network }: CityGrid,
): Html {
  const setting = product?.city_settings.find((known) => known.code === code);
  // Home is the product's country, or Russia while the product is still new.
  const isAtHome = country_code === (product?.country_code ?? "RU");
  // A saved setting wins, even when it says off. A city without one starts switched on only at
  // home.
  const startsEnabled = setting?.enabled ?? isAtHome;
  const isEnabled = typedIn?.checked(nameOf(code, "enabled")) ?? startsEnabled;
  // Once the grid is in the form, what is typed counts, even an emptied field; before that the
  // saved value does. This decides only the note beside the currency, as the inputs below are
  // drawn with the saved values.
  const ownTerm = (term: keyof AddonTerms) =>
    typedIn ? typedIn.text(nameOf(code, term)) : termText(term, setting?.overrides[term]);
  // Abroad the cost, the price and the alert must all be filled in: with two of the three the note
  // still asks for prices. The percentage may stay empty.
  const modeOfSale = () => {
    // Nobody sells abroad at the network's prices: they are roubles.
    if (!isAtHome && !PRICES.every(ownTerm)) return "нужны свои цены";
    return COLUMNS.some(([term]) => ownTerm(term)) ? "свои условия" : "наследует сеть";
  };
  const fields = COLUMNS.map(([term, label]) => {
    // A price in roubles says nothing to a city that counts in another currency.
    const placeholder = isAtHome || term === "commission_pct" ? network[term] : "";
    return html`<label class="field"><span class="field-label">${label}</span>
      <input class="input" name="${nameOf(code, term)}" inputmode="decimal" autocomplete="off"
        placeholder="${placeholder}" value="${termText(term, setting?.overrides[term])}"></label>`;
  });
  return html`<div class="catalogue-city" data-key="${code}" role="group" aria-label="${title}">
    <label class="choice">
      <input class="switch" type="checkbox" name="${nameOf(code, "enabled")}"${marksHtml({ checked: startsEnabled })}>
      <span class="catalogue-name"><b>${typed(title)}</b><span class="note">${currency_code} · <span>${isEnabled ? modeOfSale() : "отключено"}</span></span></span>
    </label>
    ${fields}
  </div>`;
}

export function cityGridHtml(grid: CityGrid): Html {
  return html`<header class="catalogue-head">
      <div><p class="note">Доступность по городам</p><b>Одна карточка для всей сети</b></div>
      <p class="note">Пустые поля наследуют сетевые значения</p>
    </header>
    ${grid.cities.map((city) => rowHtml(city, grid))}`;
}

/** Where the product will be sold as the form stands now. `here` is the city that its author has open. */
export function placesHtml(
  fields: Fields,
  cities: readonly AddonCatalogCity[],
  isOfNetwork: boolean,
  here: string,
): Html {
  // A product that is not of the network has a single place of sale, the default city, whatever
  // the switches say.
  const isSoldIn = ({ code }: AddonCatalogCity) =>
    isOfNetwork ? fields.checked(nameOf(code, "enabled")) : code === DEFAULT_CITY.code;
  const places = cities.filter(isSoldIn);
  // Set only when the open city is in the list and the product is not sold there.
  const left = cities.find((city) => city.code === here && !isSoldIn(city));
  const where = isOfNetwork
    ? html`<span>${`Продаётся в городах: ${places.length} из ${cities.length}.`}</span>`
    : html`<span>${`Брелок продаётся только в городе ${places[0]?.title ?? DEFAULT_CITY.title}.`}</span>`;
  const isAbroad = left && left.country_code !== "RU";
  // Put together even when `left` is missing, but shown only when it is there, by the test in the
  // last line.
  const advice = isOfNetwork
    ? `${left?.title} выключен: включи его ниже${isAbroad ? " и укажи его цены" : ""}.`
    : `Для города ${left?.title} нужен тип «Моментальное фото».`;
  return html`${where}${left && html` <span class="tone-warn">${advice}</span>`}`;
}

/**
 * Returns an entry for each city, switched off or not. An empty field becomes `null`, so the
 * network's value goes on applying. Other text is read in the city's own currency: 350 in a rouble
 * city is 35_000 minor units.
 */
export function readAddonCitySettings(fields: Fields, cities: readonly AddonCatalogCity[]): AddonCitySettingInput[] {
  return cities.map(({ code, currency_code }) => ({
    city_code: code,
    enabled: fields.checked(nameOf(code, "enabled")),
    ...termsBy((term) =>
      fields.text(nameOf(code, term)) ? readTerm(fields, term, nameOf(code, term), currency_code) : null,
    ),
  }));
}
