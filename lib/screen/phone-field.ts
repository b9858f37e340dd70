import type { CityRecord } from "../../contracts/city";
import { cityFacts } from "../domain/city";
import { validatePhone } from "../domain/phone";
import type { Fields } from "./form-fields";

/** A form's phone, as people write it in the country of that city. The `stored` one passes, or nothing else could be saved. */
export function readPhone(
  fields: Fields,
  cities: readonly CityRecord[],
  city: string,
  { name = "phone", stored = "" } = {},
): string {
  const { ok, value, error } = validatePhone(fields.text(name), cityFacts(cities, city).country);
  return ok || value === stored.trim() ? value : fields.refuse(error, name);
}
