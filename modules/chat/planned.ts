/*
 * Declares three names in the global `Globals` type, through `Planned`.
 */
import type { Planned } from "../../contracts/planned";

type Names = "openTaskFromTeamChat" | "openLinkedTaskFromTeamChat" | "openCRMCardFromTeamChat";

declare global {
  interface Globals extends Planned<Names> {}
}
