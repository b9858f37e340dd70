import type { Html } from "../../contracts/html";
import type { Planned } from "../../contracts/planned";

type Names =
  | "renderSummary"
  | "renderSummaryCities"
  | "loadSummary"
  | "currentMonthStr"
  | "downloadSummaryCsv"
  | "downloadSummaryXlsx"
  | "sumbToggleSumMode"
  | "sumbClearSelection"
  | "sumbToggleCell"
  | "sumbExpandAll"
  | "sumbToggleDay"
  | "renderSumbRace"
  | "renderSummaryBeta"
  | "renderSummaryKpis"
  | "handleShipmentClick"
  | "scrollTodayIntoView";

declare global {
  interface Globals extends Planned<Names> {
    regionalSalaryControlFor?(date: string, city: string, amount: number): Html;
  }
}
