import type { CityRecord } from "../../../contracts/city";
import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { cityDot } from "../../domain/city";
import "./city-choices.css";

/** A box for each city. A form reads them by `fields.list("cities")`. */
export function cityChoices(cities: readonly CityRecord[], chosen: readonly string[]): Html {
  return html`${cities.map(
    ({ code, title }) => html`<label class="choice">
      <input class="check" type="checkbox" name="cities" value="${code}"${chosen.includes(code) && html` checked`}>
      <span data-i18n-skip>${title || code}</span>${cityDot(code)}
    </label>`,
  )}`;
}
