import type { Html } from "../../contracts/html";
import type { Planned } from "../../contracts/planned";

type Names = "currentMonthStr" | "downloadSummaryXlsx" | "handleShipmentClick" | "scrollTodayIntoView";

declare global {
  interface Globals extends Planned<Names> {
    regionalSalaryControlFor?(date: string, city: string, amount: number): Html;
  }
}
