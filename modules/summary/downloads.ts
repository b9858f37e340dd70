import { globals } from "../../lib/globals";
import { withQuery } from "../../lib/net/api";
import { sendBeforeReport } from "../../lib/net/unsent";
import { downloadFile } from "../../lib/screen/files/download";
import type { Summary } from "./context";

/** A file that waits for the device's entries says so, or it would be asked for twice. */
export async function whileBusy(button: HTMLElement, file: Promise<void>): Promise<void> {
  button.ariaBusy = "true";
  await file.finally(() => {
    button.ariaBusy = null;
  });
}

/** Both files have the notes, also the one that was typed last: `noted` resolves once it is stored. */
export async function downloadSummaryCsv({ host, month }: Summary, noted: Promise<unknown>): Promise<void> {
  const { summaryCity: city, cities } = host.state;
  if (!city) return;
  const name = `Сводные_${cities.find(({ code }) => code === city)?.title || city}_${month()}.csv`;
  const url = withQuery("/api/export/summary.csv", { city, month: month() });
  await noted;
  const warning = await sendBeforeReport(name);
  if ((await downloadFile(host, url, name)) && warning) host.toast(warning, "warn");
}

export async function downloadSummaryXlsx({ host, month }: Summary, noted: Promise<unknown>): Promise<void> {
  const url = withQuery("/api/export/summary.xlsx", { city: host.city.code(), month: month() });
  const name = `Сводные_${host.city.title()}_${month()}.xlsx`;
  await noted;
  return globals.downloadExactExport(url, name);
}

export async function downloadBackup({ host, month }: Summary): Promise<void> {
  await downloadFile(
    host,
    withQuery("/api/export/backup/download", { month: month() }),
    `tarkel-backup_${month()}.json.gz`,
  );
}
