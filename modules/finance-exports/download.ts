// A file is always the server's own bytes. Without a network its request waits, and the last copy is offered again.
import type { Host } from "../../contracts/host";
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
  if (next !== record) await saveExport(guard, next);
  return next;
}

async function download(host: Host, url: string, fileName: string): Promise<void> {
  const [guard, isAccessOn] = [exportGuard(), captureOfflineAccess()];
  if (!navigator.onLine && !isAccessOn()) throw new Error("Офлайн-доступ выключен. Подключись к интернету");
  const prior = (await exportRows(guard)).find((row) => row.url === url);
  if (!navigator.onLine && isAccessOn() && prior?.blob) {
    saveFile(prior.blob, prior.fileName);
    return host.toast(`Сохранённый серверный файл от ${madeAt(prior)}`);
  }
  const request = requestRecord(guard, url, fileName);
  await saveExport(guard, request, () => navigator.onLine || isAccessOn());
  if (!navigator.onLine) return host.toast("Запрос экспорта сохранён. Файл будет подготовлен после подключения");

  const { blob, error } = await fetchExport(host, guard, request);
  if (error) throw new Error(error);
  if (blob) {
    saveFile(blob, fileName);
    return host.toast("Серверный файл сохранён для повторного скачивания офлайн", "success");
  }
  if (!prior?.blob) return host.toast("Запрос экспорта сохранён. Ожидает подключения", "warn");
  await saveExport(guard, prior);
  if (!isAccessOn()) return host.toast("Нет связи. Ранее сохранённый файл остался на устройстве", "warn");
  saveFile(prior.blob, prior.fileName);
  host.toast(`Нет связи. Сохранённый серверный файл от ${madeAt(prior)}`, "warn");
}

export function createDownloads(host: Host, changed: () => Promise<unknown>) {
  /** Addresses being fetched: a second press, or a resume, must not ask for the same file beside it. */
  const underWay = new Set<string>();
  let isResuming = false;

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
      const { status } = await fetchExport(host, guard, record);
      if (status === "pending") return;
      if (status === "ready") host.toast(`Экспорт готов: ${record.fileName}. Откройте «Файлы экспорта»`, "success");
    }
  }

  async function resumeExports(): Promise<void> {
    if (!isResuming && navigator.onLine && canExport()) {
      isResuming = true;
      // What is left stays pending for the next resume, and the card says so.
      await fetchPending(exportGuard()).catch(() => undefined);
      isResuming = false;
    }
    await changed();
  }

  return { downloadExactExport, resumeExports };
}
