import { globals } from "../../lib/globals";
import { withQuery } from "../../lib/net/api";
import { sendBeforeReport } from "../../lib/net/unsent";
import { downloadFile } from "../../lib/screen/files/download";
import type { Summary } from "./context";

export async function downloadSummaryCsv({ host, month }: Summary): Promise<void> {
  const { summaryCity: city, cities } = host.state;
  if (!city) return;
  const name = `Сводные_${cities.find(({ code }) => code === city)?.title || city}_${month()}.csv`;
  const url = withQuery("/api/export/summary.csv", { city, month: month() });
  const warning = await sendBeforeReport(name);
  if ((await downloadFile(host, url, name)) && warning) host.toast(warning, "warn");
}

export function downloadSummaryXlsx({ host, month }: Summary): Promise<void> {
  const url = withQuery("/api/export/summary.xlsx", { city: host.city.code(), month: month() });
  return globals.downloadExactExport(url, `Сводные_${host.city.title()}_${month()}.xlsx`);
}

export async function downloadBackup({ host, month }: Summary): Promise<void> {
  await downloadFile(
    host,
    withQuery("/api/export/backup/download", { month: month() }),
    `tarkel-backup_${month()}.json.gz`,
  );
}
