/*
 * Extends the global `Globals` interface with the planned entry `loadAuditContext`, for the type
 * checker alone.
 */
import type { Planned } from "../../contracts/planned";

type Names = "loadAuditContext";

declare global {
  interface Globals extends Planned<Names> {}
}
