import type { Planned } from "../../contracts/planned";

type Names = "openExpenseDialog" | "expenseWritesInFlight" | "maybeHandleSharedFiles";

declare global {
  interface Globals extends Planned<Names> {}
}
