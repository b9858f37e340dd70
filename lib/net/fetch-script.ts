import { loadScript, type ScriptFailure } from "./load-script";

const requests = new Map<string, Promise<void>>();

async function requestScript(file: string, limitMs: number, reasons?: Record<ScriptFailure, string>): Promise<void> {
  let failure: ScriptFailure = "error";
  const arrived = await loadScript({
    file,
    ordered: false,
    timeoutMs: limitMs,
    take: () => globalThis.TarkelModules?.[file],
    onFailure(reason) {
      failure = reason;
    },
  });
  if (arrived) return;
  // After a release the server may have it under another name, and then no repeat will bring it.
  dispatchEvent(new Event("tarkel:script-missing"));
  throw new Error(reasons?.[failure] ?? `Не удалось загрузить модуль ${file}`);
}

/** Brings one of the build's scripts, once. After a failure the next call asks for it anew. */
export async function fetchScript(
  file: string,
  limitMs = 12_000,
  reasons?: Record<ScriptFailure, string>,
): Promise<void> {
  if (globalThis.TarkelModules?.[file]) return;
  const request = requests.get(file) ?? requestScript(file, limitMs, reasons).finally(() => requests.delete(file));
  requests.set(file, request);
  return request;
}

/** No repeat opens that screen: the update does. */
export class OutdatedPage extends Error {}

/** A page may stay open while newer scripts arrive. For what they miss in it they ask by this name. */
Object.defineProperty(globalThis, "TarkelIsOutdated", {
  configurable: true,
  get(): never {
    dispatchEvent(new Event("tarkel:page-outdated"));
    throw new OutdatedPage("The page is older than this script");
  },
});

declare global {
  interface WindowEventMap {
    "tarkel:page-outdated": Event;
    "tarkel:script-missing": Event;
  }
  /** By source file, what one script offers to the others; by a script's name, that it has arrived. */
  var TarkelModules: Record<string, (() => unknown) | undefined> | undefined;
}
