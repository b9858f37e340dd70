import type { Host } from "../../../contracts/host";
import { fieldOf } from "../../../lib/screen/form-fields";
import { interviewCities } from "../rights";

/** Fills the form's select `city`. A saved record stays in its city. */
export function prepareHiringCitySelect(host: Host, form: HTMLFormElement, city: string, isLocked: boolean): void {
  const select = fieldOf(form, "city");
  select.replaceChildren(...interviewCities(host).map(({ code, title }) => new Option(title || code, code)));
  select.value = city;
  select.disabled = isLocked;
}
