import type { Planned } from "../../contracts/planned";

/** The openers of the other areas' workspaces for a start without a network. */
type Names = "pwaChatOpenOffline";

declare global {
  interface Globals extends Planned<Names> {}
}
