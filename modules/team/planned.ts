/*
 * Declares two global names through the shared `Planned` type; types only.
 */
import type { Planned } from "../../contracts/planned";

type Names = "openOnboarding" | "openDupMerge";

declare global {
  interface Globals extends Planned<Names> {}
}
