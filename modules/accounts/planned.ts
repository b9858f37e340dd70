/*
 * Adds two names to the global `Globals` type; nothing runs here.
 */
import type { Planned } from "../../contracts/planned";

type Names = "setupTokensAdmin" | "loadAccessDelegations";

declare global {
  interface Globals extends Planned<Names> {}
}
