/*
 * Types only: merges `Planned<Names>` into the global `Globals`; nothing runs.
 */
import type { Planned } from "../../contracts/planned";

type Names = "openInventoryDialog";

declare global {
  interface Globals extends Planned<Names> {}
}
