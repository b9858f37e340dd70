import type { BuiltEntry, Entry } from "../../contracts/screen";
import { loadScript } from "../../lib/net/load-script";
import { loadSheet } from "../../lib/net/load-sheet";
import { sheetUrl, versioned } from "../../lib/net/module-files";

/** What an entry's own script leaves for the loader. */
export interface Parcel {
  markup: string;
  icons: object;
  /** Runs the entry's modules. */
  evaluate(): Entry;
}

const SCRIPT_LIMIT_MS = 12_000;

const requests = new Map<string, Promise<unknown>>();

async function fetchScript(file: string): Promise<void> {
  const take = () => globalThis.TarkelModules?.[file];
  if (take()) return;
  const request =
    requests.get(file) ??
    loadScript({ file, take, ordered: false, timeoutMs: SCRIPT_LIMIT_MS }).finally(() => requests.delete(file));
  requests.set(file, request);
  if (!(await request)) throw new Error(`Не удалось загрузить модуль ${file}`);
}

/** Scripts, sheets and dictionary side by side. What has come stays; after a failure only the rest is asked for. */
export async function fetchEntry({ id, area, scripts, sheets }: BuiltEntry): Promise<Parcel> {
  await Promise.all([
    ...scripts.map(fetchScript),
    ...sheets.map((file) => loadSheet(versioned(sheetUrl(file)), { isShared: file !== id })),
    globalThis.TarkelI18n?.loadArea(area),
  ]);
  const parcel = globalThis.TarkelParcels?.[id];
  if (!parcel) throw new Error(`Не удалось загрузить модуль ${id}`);
  return parcel;
}

declare global {
  /** By source file, what one script offers to the others; by a script's name, that it has arrived. */
  var TarkelModules: Record<string, (() => unknown) | undefined> | undefined;
  var TarkelParcels: Record<string, Parcel | undefined> | undefined;
}
