import type { CityRecord } from "../../../contracts/city";
import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { citiesInUse } from "../../domain/cities-in-use";
import { cityDot } from "../../domain/city";
import "./city-choices.css";

/**
 * A box for each city. A form reads them by `fields.list("cities")`. Chosen ones that this page has not heard of yet have
 * a hidden box, or a save would take them away.
 */
export function cityChoices(cities: readonly CityRecord[], chosen: readonly string[]): Html {
  const known = citiesInUse(cities).map(({ code }) => code);
  const unknown = chosen.filter((code) => !known.includes(code));
  return html`${citiesInUse(cities).map(
    ({ code, title }) => html`<label class="choice">
      <input class="check" type="checkbox" name="cities" value="${code}"${chosen.includes(code) && html` checked`}>
      <span data-i18n-skip>${title || code}</span>${cityDot(code)}
    </label>`,
  )}${unknown.map((code) => html`<input type="checkbox" name="cities" value="${code}" checked hidden>`)}`;
}
