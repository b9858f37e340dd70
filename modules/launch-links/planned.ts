/*
 * Adds two names to the global Globals interface, typed through Planned.
 */
import type { Planned } from "../../contracts/planned";

type Names = "handleWidgetDeepLink" | "apkWidgetAutoConnect";

declare global {
  interface Globals extends Planned<Names> {}
}
