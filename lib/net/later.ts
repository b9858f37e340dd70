// Code that nobody needs before the first frame. `later(() => import("./send"), "send")` is a function like `send`, but
// the build ships its file in a script that follows the first frame. A call that comes sooner brings it.
import { sleep } from "../async";
import { isBooting, nextPaint } from "../dom/first-frame";
import { fetchScript } from "./fetch-script";
import { loadSheet } from "./load-sheet";
import { sheetUrl, versioned } from "./module-files";

const RETRY_PAUSES_MS = [500, 2000];

type Later<Operation> = Operation extends (...args: infer Args) => infer Result
  ? (...args: Args) => Promise<Awaited<Result>>
  : never;

/** As the function of that name. A call made while the splash is up waits for the first frame, and never holds it up. */
export function later<Module, Name extends keyof Module>(load: () => Promise<Module>, name: Name): Later<Module[Name]> {
  let operation: unknown;
  const call = async (...args: unknown[]) => {
    if (isBooting()) await nextPaint();
    operation ??= (await load())[name];
    if (typeof operation !== "function") throw new TypeError(`later: there is no ${String(name)}`);
    return operation(...args);
  };
  return call as Later<Module[Name]>;
}

async function bring(scripts: readonly string[], sheets: readonly string[]): Promise<void> {
  await Promise.all([
    ...scripts.map((file) => fetchScript(file)),
    ...sheets.map((file) => loadSheet(versioned(sheetUrl(file)), { isShared: true })),
  ]);
}

/** The build puts this in the place of `import()`. */
globalThis.TarkelLatePart = async (file, scripts, sheets) => {
  for (const pause of RETRY_PAUSES_MS) {
    try {
      await bring(scripts, sheets);
      break;
    } catch {
      await sleep(pause);
    }
  }
  await bring(scripts, sheets);
  return globalThis.TarkelModules?.[file]?.();
};

declare global {
  var TarkelLatePart: (file: string, scripts: readonly string[], sheets: readonly string[]) => Promise<unknown>;
}
