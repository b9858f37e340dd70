import type { Host } from "../../../contracts/host";
import { cityTitleOrCode } from "../../../lib/domain/city";
import { fieldOf } from "../../../lib/screen/form-fields";
import { interviewCities } from "../rights";

/** Fills the form's select `city`. A saved record stays in its city. */
export function prepareHiringCitySelect(host: Host, form: HTMLFormElement, city: string, isLocked: boolean): void {
  const select = fieldOf(form, "city");
  select.replaceChildren(...interviewCities(host).map(({ code, title }) => new Option(title || code, code)));
  select.value = city;
  select.disabled = isLocked;
}

/** For the message after a save: what went to another city shows in no list on the screen. */
export function otherCityTitle({ city, state }: Pick<Host, "city" | "state">, code: string): string {
  return code === city.code() ? "" : cityTitleOrCode(state.cities, code);
}
