/*
 * Adds a single handler name to the shared `Globals` through `Planned`.
 */
import type { Planned } from "../../contracts/planned";

type Names = "handleAdminCheckEdit";

declare global {
  interface Globals extends Planned<Names> {}
}
