// The first step: what a new city is called, and where it lies.
import type { CityCreateBody } from "../../../contracts/cities";
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { marksHtml } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { type CityCountryProfile, COUNTRY_CODES, cityCountryProfile } from "../../../lib/domain/countries";
import { factsHtml } from "../../../lib/screen/look/figures";
import { citySlugFromTitle } from "./slug";

/**
 * The team is left out because these fields do not hold it.
 */
type CityDetails = Omit<CityCreateBody, "team">;

/**
 * The host's signal is given to the three listeners below, so they end together when it aborts.
 */
export function createDetails({ signal }: Host) {
  const elements = findElements({
    cityCreateCountry: "select",
    cityCreateName: "input",
    cityCreateCode: "input",
    cityCreateTimezone: "input",
    cityCreateCountryProfile: "element",
  });
  const { cityCreateCountry: country, cityCreateName: title, cityCreateCode: code } = elements;
  const { cityCreateTimezone: zone } = elements;
  /** What the code was last made of the name. A code that the person has typed is left alone. */
  let madeCode = "";
  /** Otherwise the field only shows which one the server takes. */
  let isZoneTyped = false;

  /** The server may know a country better than the page. */
  function renderCountry(told: Partial<CityCountryProfile> = {}): void {
    // What was told lies over the page's own profile, so a partial answer replaces the fields it
    // has and the others stay.
    const { currency, phone, phoneExample, locale, integrations } = { ...cityCountryProfile(country.value), ...told };
    const channels = integrations.map((name) => (name === "vk" ? "VK" : "Telegram"));
    patch(
      elements.cityCreateCountryProfile,
      html`${factsHtml([
        ["Валюта", currency],
        ["Телефон", phoneExample || phone],
        ["Формат", locale],
        ["Интеграции", channels.join(" + ")],
      ])}${factsHtml([
        ["Часовой пояс", "определим автоматически"],
        ["Регионал", "по умолчанию выключен"],
        ["Шаблон", "боты, темы и изображения"],
      ])}`,
    );
  }

  function makeCode(): void {
    // The code is remade while it is empty or still equals the last one made. Once the person
    // changes it, the two differ and typing the name no longer touches it. Clearing the field
    // hands it back.
    if (code.value && code.value !== madeCode) return;
    code.value = madeCode = citySlugFromTitle(title.value);
  }

  function noteZone(): void {
    // Spaces alone count as empty. Values set by script fire no input event, so a zone filled in
    // by show is not taken for a typed one.
    isZoneTyped = zone.value.trim() !== "";
  }

  function changeCountry(): void {
    // A zone that the server gave belonged to the country before, so it goes; one that was typed
    // stays.
    if (!isZoneTyped) zone.value = "";
    renderCountry();
  }

  const countries = COUNTRY_CODES.map(
    (key) =>
      html`<option value="${key}"${marksHtml({ selected: key === "RU" })}>${cityCountryProfile(key).title}</option>`,
  );
  // The options must exist before fill or show sets the country, as a select cannot take a value
  // it has no option for.
  patch(country, html`${countries}`);
  title.addEventListener("input", makeCode, { signal });
  zone.addEventListener("input", noteZone, { signal });
  country.addEventListener("change", changeCountry, { signal });

  return {
    fill(details?: CityDetails): void {
      country.value = details?.country_code || "RU";
      title.value = details?.title ?? "";
      code.value = details?.code ?? "";
      zone.value = details?.timezone ?? "";
      // Forgetting the made code means that a code filled in from kept details counts as the
      // person's own. An empty one is still made from the name at the next input.
      madeCode = "";
      // Has to come after the zone is set, since it judges the field as it now stands. The same
      // holds for the country and its facts.
      noteZone();
      renderCountry();
    },
    // A zone that is merely shown is sent as an empty string. If the server had filled it in and
    // nobody typed, it does not come back as the person's choice.
    read: (): CityDetails => ({
      code: code.value.trim(),
      title: title.value.trim(),
      timezone: isZoneTyped ? zone.value.trim() : "",
      country_code: country.value || "RU",
    }),
    /** What the server's check has made of them. */
    show(timezone: string, profile: Partial<CityCountryProfile>): void {
      if (!isZoneTyped) zone.value = timezone;
      // An unknown country code is passed over, because setting it would leave the select with
      // nothing chosen. The country is set before the facts are drawn, as renderCountry starts
      // from the select's value.
      if (profile.code && COUNTRY_CODES.includes(profile.code)) country.value = profile.code;
      renderCountry(profile);
    },
    focus: () => title.focus(),
  };
}
