/*
 * Adds startBuildWatcher to the Globals interface through Planned, as types alone.
 */
import type { Planned } from "../../contracts/planned";

type Names = "startBuildWatcher";

declare global {
  interface Globals extends Planned<Names> {}
}
