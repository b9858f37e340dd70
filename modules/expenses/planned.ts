/*
 * Adds two names to the global `Globals` interface, as types only.
 */
import type { Planned } from "../../contracts/planned";

type Names = "openExpenseDialog" | "maybeHandleSharedFiles";

declare global {
  interface Globals extends Planned<Names> {}
}
