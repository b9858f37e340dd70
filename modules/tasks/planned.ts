/*
 * Adds `openTaskDialogWith` to the globals' type as planned; nothing runs.
 */
import type { Planned } from "../../contracts/planned";

declare global {
  interface Globals extends Planned<"openTaskDialogWith"> {}
}
