import type { Planned } from "../../contracts/planned";

type Names = "openEmployeeAnalytics" | "openOnboarding" | "openDupMerge";

declare global {
  interface Globals extends Planned<Names> {}
}
