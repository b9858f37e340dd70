/*
 * Types only: adds four planned names to the global Globals interface.
 */
import type { Planned } from "../../contracts/planned";

type Names = "loadAdminCities" | "syncCurrentCityCountryHints" | "cityRequest" | "queueCityOfficeRentSave";

declare global {
  interface Globals extends Planned<Names> {}
}
