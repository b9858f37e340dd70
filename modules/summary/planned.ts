/*
 * Merges the two names of `Names` into the global `Globals` interface.
 */
import type { Planned } from "../../contracts/planned";

type Names = "currentMonthStr" | "scrollTodayIntoView";

declare global {
  interface Globals extends Planned<Names> {}
}
