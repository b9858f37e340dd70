import type { Planned } from "../../contracts/planned";

type Names = "setupTokensAdmin" | "setupRegAdmin" | "loadAccessDelegations";

declare global {
  interface Globals extends Planned<Names> {}
}
