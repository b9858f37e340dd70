import type { Planned } from "../../contracts/planned";

type Names = "currentMonthStr" | "downloadSummaryXlsx" | "scrollTodayIntoView";

declare global {
  interface Globals extends Planned<Names> {}
}
