import type { BuiltEntry, Entry } from "../../contracts/screen";
import { loadScript, type ScriptFailure } from "../../lib/net/load-script";
import { loadSheet } from "../../lib/net/load-sheet";
import { sheetUrl, versioned } from "../../lib/net/module-files";
import { type LoadRules, loadRulesOf } from "./load-rules";

/** What an entry's own script leaves for the loader. */
export interface Parcel {
  markup: string;
  icons: object;
  /** Runs the entry's modules. */
  evaluate(): Entry;
}

const requests = new Map<string, Promise<void>>();

async function requestScript(file: string, rules: Required<LoadRules>): Promise<void> {
  let failure: ScriptFailure = "error";
  const arrived = await loadScript({
    file,
    ordered: false,
    timeoutMs: rules.limitMs,
    take: () => globalThis.TarkelModules?.[file],
    onFailure(reason) {
      failure = reason;
    },
  });
  if (!arrived) throw new Error(rules[failure]);
}

async function fetchScript(file: string, rules: Required<LoadRules>): Promise<void> {
  if (globalThis.TarkelModules?.[file]) return;
  const request = requests.get(file) ?? requestScript(file, rules).finally(() => requests.delete(file));
  requests.set(file, request);
  return request;
}

/** Scripts, sheets and dictionary side by side. What has come stays; after a failure only the rest is asked for. */
export async function fetchEntry(entry: BuiltEntry): Promise<Parcel> {
  const { id, area, scripts, sheets } = entry;
  const rules = loadRulesOf(entry);
  await Promise.all([
    ...scripts.map((file) => fetchScript(file, rules)),
    ...sheets.map((file) => loadSheet(versioned(sheetUrl(file)), { isShared: file !== id })),
    !entry.hasCoreTexts && globalThis.TarkelI18n?.loadArea(area),
  ]);
  const parcel = globalThis.TarkelParcels?.[id];
  if (!parcel) throw new Error(rules.unusable);
  return parcel;
}

declare global {
  /** By source file, what one script offers to the others; by a script's name, that it has arrived. */
  var TarkelModules: Record<string, (() => unknown) | undefined> | undefined;
  var TarkelParcels: Record<string, Parcel | undefined> | undefined;
}
