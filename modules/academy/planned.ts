/*
 * Adds setupAcademyAdmin to the global `Globals` interface through declaration merging.
 */
import type { Planned } from "../../contracts/planned";

type Names = "setupAcademyAdmin";

declare global {
  interface Globals extends Planned<Names> {}
}
