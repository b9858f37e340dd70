// The server's files, kept for a day under the account that asked for them.
import { DAY_MS } from "../../lib/durations";

export interface FinanceExportRecord {
  id: string;
  type: "finance-export";
  personalScope: string;
  url: string;
  fileName: string;
  status: "pending" | "ready" | "failed";
  savedAt: number;
  /** Counted from the request, also for a file that came later. */
  expiresAt: number;
  blob?: Blob;
  generatedAt?: number;
  error?: string | null;
}

/** Taken before an operation's first wait, and asked after every one. */
export interface ExportGuard {
  scope: string;
  isValid(): boolean;
}

const NOT_QUEUED = "Офлайн-доступ выключен. Запрос не добавлен";

const PREFIX = "finance-export|";
const LIFE_MS = DAY_MS;

let generation = 0;
/** By the time that we hear of an account change, the offline layer has stopped naming the person. */
let lastScope = "";

const currentScope = () => globalThis.TarkelOfflineResources?.scope() ?? "";
export const canExport = () => globalThis.TarkelOfflineResources?.canRead() ?? false;
export const captureOfflineAccess = () => globalThis.TarkelOfflineAccess?.capture() ?? (() => true);

const prefixOf = (scope: string) => `${PREFIX}${encodeURIComponent(scope)}|`;
const idsFrom = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}\uffff`);

export function exportGuard(): ExportGuard {
  const standing = () => [generation, currentScope(), globalThis.TarkelPWA?.offlineEpoch()].join();
  const [scope, taken] = [currentScope(), standing()];
  lastScope = scope || lastScope;
  return { scope, isValid: () => scope !== "" && canExport() && standing() === taken };
}

export function demandSameAccount(guard: ExportGuard): void {
  if (!guard.isValid()) throw new Error("Аккаунт изменился");
}

function inStore<Result>(
  mode: "readonly" | "readwrite",
  failure: string,
  work: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const device = globalThis.TarkelPWA;
  if (!device) return Promise.reject(new Error(failure));
  const { SNAPSHOTS } = device.OFFLINE;
  return device.transactOutbox(SNAPSHOTS, mode, ({ store, read }) => read(work(store(SNAPSHOTS))), failure);
}

export function requestRecord({ scope }: ExportGuard, url: string, fileName: string): FinanceExportRecord {
  const savedAt = Date.now();
  const place = { id: prefixOf(scope) + encodeURIComponent(url), personalScope: scope };
  return { ...place, type: "finance-export", url, fileName, status: "pending", savedAt, expiresAt: savedAt + LIFE_MS };
}

export async function exportRows(guard: ExportGuard): Promise<FinanceExportRecord[]> {
  const unavailable = "Экспорт недоступен для текущего аккаунта";
  if (!guard.isValid()) throw new Error(unavailable);
  const rows: FinanceExportRecord[] = await inStore("readonly", unavailable, (store) =>
    store.getAll(idsFrom(prefixOf(guard.scope))),
  );
  demandSameAccount(guard);
  return rows.filter(({ expiresAt }) => expiresAt > Date.now());
}

export async function saveExport(guard: ExportGuard, record: FinanceExportRecord, isAllowed = () => true) {
  await inStore("readwrite", "Экспорт не сохранён", (store) => {
    demandSameAccount(guard);
    if (!isAllowed()) throw new Error(NOT_QUEUED);
    return store.put(record);
  });
  demandSameAccount(guard);
}

/** Whatever is under way stops at its next step. Nobody else's files are touched. */
export async function forgetExports(): Promise<void> {
  const scope = currentScope() || lastScope;
  generation += 1;
  if (!scope) return;
  await inStore("readwrite", "Не удалось удалить локальные файлы экспорта", (store) =>
    store.delete(idsFrom(prefixOf(scope))),
  );
}
