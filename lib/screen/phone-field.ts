import type { CityRecord } from "../../contracts/city";
import { cityFacts } from "../domain/city";
import { validatePhone } from "../domain/phone";
import type { Fields } from "./form-fields";

/** A form's phone, as people write it in the country of that city. */
export function readPhone(fields: Fields, cities: readonly CityRecord[], city: string, name = "phone"): string {
  const { ok, value, error } = validatePhone(fields.text(name), cityFacts(cities, city).country);
  return ok ? value : fields.refuse(error, name);
}
