// Phone and address fields show the form that is usual in the open city's country.
import { defineEntry } from "../../lib/define-entry";
import { cityCountryProfile } from "../../lib/domain/countries";

declare global {
  interface Globals {
    syncCurrentCityCountryHints(): void;
  }
}

/** Not those of the workday's cards, which draw their own hint and are drawn again with every change. */
const PHONES = "input[type=tel][placeholder]:not([data-field])";
const ADDRESSES = "input[name=address]";

export default defineEntry({
  ifLoaded: ["syncCurrentCityCountryHints"],
  startsFor: ["manager"],
  mount(host) {
    function sync(root: ParentNode = document): void {
      const city = host.state.cities.find(({ code }) => code === host.city.code());
      const { phone, address } = cityCountryProfile(city?.country_code ?? "RU");
      const show = (field: HTMLInputElement, hint: string) => {
        if (field.placeholder !== hint) field.placeholder = hint;
      };
      for (const field of root.querySelectorAll<HTMLInputElement>(PHONES)) show(field, phone);
      for (const field of root.querySelectorAll<HTMLInputElement>(ADDRESSES)) if (!field.value) show(field, address);
    }

    // Dialogs whose markup came since then are filled as somebody enters them.
    document.addEventListener(
      "focusin",
      ({ target }) => target instanceof Element && sync(target.closest("form") ?? document),
      { signal: host.signal },
    );
    return { start: () => sync(), syncCurrentCityCountryHints: () => sync() };
  },
});
