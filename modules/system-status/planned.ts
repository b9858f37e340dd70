/*
 * Types only: declares through `Planned` the global named in `Names`.
 */
import type { Planned } from "../../contracts/planned";

type Names = "setupSystemStatus";

declare global {
  interface Globals extends Planned<Names> {}
}
