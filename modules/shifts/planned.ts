/*
 * Merges the name `renderShiftCities` into the global `Globals` interface through `Planned`.
 */
import type { Planned } from "../../contracts/planned";

type Names = "renderShiftCities";

declare global {
  interface Globals extends Planned<Names> {}
}
