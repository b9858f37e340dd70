/*
 * Adds four names, wrapped in `Planned`, to the global `Globals`.
 */
import type { Planned } from "../../contracts/planned";

type Names = "openHomebCityDrill" | "setHomebOnShiftLimit" | "renderHomebOnShift" | "renderHomebAlerts";

declare global {
  interface Globals extends Planned<Names> {}
}
