// Phone and address fields show the form that is usual in the open city's country.
import { defineEntry } from "../../lib/define-entry";
import { closest } from "../../lib/dom/dom";
import { findInSight } from "../../lib/dom/in-sight";
import { cityCountryProfile } from "../../lib/domain/countries";

declare global {
  interface Globals {
    syncCurrentCityCountryHints(): void;
  }
}

/** Not those of the workday's cards, which draw their own hint and are drawn again with every change. */
const PHONES = "input[type=tel][placeholder]:not([data-field])";
const FIELDS = `${PHONES}, input[name=address]`;

export default defineEntry({
  ifLoaded: ["syncCurrentCityCountryHints"],
  startsFor: ["manager"],
  mount(host) {
    function sync(fields: readonly HTMLInputElement[]): void {
      const city = host.state.cities.find(({ code }) => code === host.city.code());
      const { phone, address } = cityCountryProfile(city?.country_code ?? "RU");
      const show = (field: HTMLInputElement, hint: string) => {
        if (field.placeholder !== hint) field.placeholder = hint;
      };
      for (const field of fields) {
        if (field.matches(PHONES)) show(field, phone);
        else if (!field.value) show(field, address);
      }
    }

    const syncShown = () => sync(findInSight<HTMLInputElement>(FIELDS));

    // A dialog is filled as somebody enters it.
    document.addEventListener(
      "focusin",
      (event) => {
        const form = closest(event, "form");
        sync(form ? [...form.querySelectorAll<HTMLInputElement>(FIELDS)] : []);
      },
      { signal: host.signal },
    );
    return { start: syncShown, syncCurrentCityCountryHints: syncShown };
  },
});
