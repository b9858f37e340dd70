// A file is always the server's own bytes. Without a network its request waits, and the last copy is offered again.
import type { Host } from "../../contracts/host";
import { sendBeforeReport } from "../../lib/net/unsent";
import { errorMessage } from "../../lib/parse";
import { DownloadRefusal, fetchFile, saveFile } from "../../lib/screen/files/download";
import {
  canExport,
  captureOfflineAccess,
  demandSameAccount,
  type ExportGuard,
  exportGuard,
  exportRows,
  type FinanceExportRecord,
  requestRecord,
  saveExport,
} from "./store";

/** Nobody stands before a file that was asked for without a network, and a whole evening's entries may have to leave first. */
const EVENING_MS = 60_000;

/** «20.06.2026, 21:38:05». */
export const madeAt = ({ generatedAt = 0 }: FinanceExportRecord) => new Date(generatedAt).toLocaleString("ru-RU");

/** The record as it stands afterwards: ready, failed, or still pending for lack of a connection. */
async function fetchExport(host: Host, guard: ExportGuard, record: FinanceExportRecord): Promise<FinanceExportRecord> {
  const next = await fetchFile(host, record.url, record.fileName).then(
    (blob): FinanceExportRecord => ({ ...record, status: "ready", blob, generatedAt: Date.now(), error: null }),
    (error): FinanceExportRecord =>
      error instanceof DownloadRefusal ? { ...record, status: "failed", error: error.message } : record,
  );
  demandSameAccount(guard);
  return next;
}

/** A device that cannot keep the file must not keep the person from it. Answers why it could not. */
async function orWithoutCopy<Result>(guard: ExportGuard, work: Promise<Result>): Promise<Result | Error> {
  try {
    return await work;
  } catch (error) {
    if (!guard.isValid() || !(error instanceof Error)) throw error;
    return error;
  }
}

async function download(host: Host, url: string, fileName: string): Promise<void> {
  const [guard, isAccessOn] = [exportGuard(), captureOfflineAccess()];
  if (!navigator.onLine && !isAccessOn()) throw new Error("Офлайн-доступ выключен. Подключись к интернету");
  const rows = await orWithoutCopy(guard, exportRows(guard));
  const prior = rows instanceof Error ? undefined : rows.find((row) => row.url === url);
  if (!navigator.onLine && isAccessOn() && prior?.blob) {
    saveFile(prior.blob, prior.fileName);
    return host.toast(`Сохранённый серверный файл от ${madeAt(prior)}`);
  }
  const request = requestRecord(guard, url, fileName);
  const mayKeep = () => navigator.onLine || isAccessOn();
  const unkept = await orWithoutCopy(guard, saveExport(guard, request, mayKeep));
  if (unkept instanceof Error && !navigator.onLine) throw unkept;
  if (!navigator.onLine) return host.toast("Запрос экспорта сохранён. Файл будет подготовлен после подключения");

  const warning = await sendBeforeReport(fileName);
  const fetched = await fetchExport(host, guard, request);
  const problem = fetched !== request && (await orWithoutCopy(guard, saveExport(guard, fetched)));
  const { blob, error } = fetched;
  if (error) throw new Error(error);
  if (blob) {
    saveFile(blob, fileName);
    if (warning) return host.toast(warning, "warn");
    if (problem instanceof Error) return host.toast(problem.message, "warn");
    // What was said of the file's content can be read first.
    return host.toast("Серверный файл сохранён для повторного скачивания офлайн", "cheer");
  }
  if (unkept instanceof Error) throw unkept;
  if (!prior?.blob) return host.toast("Запрос экспорта сохранён. Ожидает подключения", "warn");
  await saveExport(guard, prior);
  if (!isAccessOn()) return host.toast("Нет связи. Ранее сохранённый файл остался на устройстве", "warn");
  saveFile(prior.blob, prior.fileName);
  host.toast(`Нет связи. Сохранённый серверный файл от ${madeAt(prior)}`, "warn");
}

export function createDownloads(host: Host, changed: () => Promise<unknown>) {
  /** Addresses being fetched: a second press, or a resume, must not ask for the same file beside it. */
  const underWay = new Set<string>();
  let lastResume: Promise<unknown> = Promise.resolve();

  async function downloadExactExport(url: string, fileName: string): Promise<void> {
    if (underWay.has(url)) return;
    underWay.add(url);
    await download(host, url, fileName).catch((error) => host.toast(errorMessage(error, "Ошибка"), "error"));
    underWay.delete(url);
    await changed();
  }

  async function fetchPending(guard: ExportGuard): Promise<void> {
    for (const record of await exportRows(guard)) {
      if (record.status !== "pending" || underWay.has(record.url)) continue;
      const warning = await sendBeforeReport(record.fileName, EVENING_MS);
      const fetched = await fetchExport(host, guard, record);
      const { status } = fetched;
      if (status === "pending") return;
      await saveExport(guard, fetched);
      if (status !== "ready") continue;
      if (warning) host.toast(warning, "warn");
      else host.toast(`Экспорт готов: ${record.fileName}. Откройте «Файлы экспорта»`, "success");
    }
  }

  async function resumeExports(): Promise<void> {
    if (navigator.onLine && canExport()) {
      const guard = exportGuard();
      // In turn: one may wait for the device's entries, and what was asked for meanwhile is not in its list. What is left
      // stays pending for the next resume, and the card says so.
      lastResume = lastResume.then(() => fetchPending(guard)).catch(() => undefined);
      await lastResume;
    }
    await changed();
  }

  return { downloadExactExport, resumeExports };
}
