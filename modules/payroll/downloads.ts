/*
 * Turns the payroll period on screen into an export address and a file name, and hands both to the
 * shared downloader.
 */
import { monthLabelRu, payrollRange } from "../../lib/domain/calendar";
import { globals } from "../../lib/globals";
import { withQuery } from "../../lib/net/api";
import type { Payroll } from "./context";

/** The CSV holds the chosen period; the workbook and the PDF always the whole month. */
export function downloadPayroll({ host, period }: Payroll, format: string): Promise<void> {
  const { month, decade } = period();
  const [city, title] = [host.city.code(), host.city.title()];
  if (format === "csv") {
    const { from, to } = payrollRange(month, decade);
    return globals.downloadExactExport(
      withQuery("/api/payroll.csv", { city, from, to }),
      `Зарплата_${title}_${from}_${to}.csv`,
    );
  }
  // The warning does not stop the download.
  if (decade !== "month") {
    host.toast(`В файл выгружается весь ${monthLabelRu(month)}, а не декада (декаду выгружает CSV)`, "warn");
  }
  // Whatever is not csv ends up here and becomes both the address's ending and the file's
  // extension.
  const url = withQuery(`/api/export/payroll.${format}`, { city, month });
  return globals.downloadExactExport(url, `Зарплата_${title}_${month}.${format}`);
}
