/*
 * Merges `Planned<"setupAddonProducts">` into the global `Globals` interface; types only.
 */
import type { Planned } from "../../contracts/planned";

type Names = "setupAddonProducts";

declare global {
  interface Globals extends Planned<Names> {}
}
