/*
 * Declares sweepTableColumns on the shared Globals interface through the Planned wrapper.
 */
import type { Planned } from "../../contracts/planned";

type Names = "sweepTableColumns";

declare global {
  interface Globals extends Planned<Names> {}
}
