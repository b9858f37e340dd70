import type { BuiltEntry, Entry } from "../../contracts/screen";
import { fetchScript } from "../../lib/net/fetch-script";
import { bringSheet } from "../../lib/net/load-sheet";
import { sheetUrl, versioned } from "../../lib/net/module-files";
import { i18n } from "../../shell/kit/i18n";
import { loadRulesOf } from "./load-rules";

/** What an entry's own script leaves for the loader. */
interface BuiltParcel {
  markup: string;
  icons: object;
  /** Runs the entry's modules. */
  evaluate(): Entry;
}

export interface Parcel extends BuiltParcel {
  /** Not before the entry is mounted: with each new sheet the browser styles the whole page anew. */
  useSheets(): void;
}

/** Scripts, sheets and dictionary side by side. What has come stays; after a failure only the rest is asked for. */
export async function fetchEntry(entry: BuiltEntry): Promise<Parcel> {
  const { id, area, scripts, sheets } = entry;
  const rules = loadRulesOf(entry);
  const [uses] = await Promise.all([
    Promise.all(sheets.map((file) => bringSheet(versioned(sheetUrl(file)), { isShared: file !== id }))),
    !entry.hasCoreTexts && i18n.loadArea(area),
    ...scripts.map((file) => fetchScript(file, rules.limitMs, rules)),
  ]);
  const parcel = globalThis.TarkelParcels?.[id];
  if (!parcel) throw new Error(rules.unusable);
  const useSheets = () => {
    for (const use of uses) use();
  };
  return { ...parcel, useSheets };
}

declare global {
  var TarkelParcels: Record<string, BuiltParcel | undefined> | undefined;
}
