import type { Planned } from "../../contracts/planned";

type Names = "pwaIosInstallHint";

declare global {
  interface Globals extends Planned<Names> {}
}
