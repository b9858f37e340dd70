// The modules of the page that its first frame does without. They come in one more script right after it.
import { sleep } from "../async";
import { fetchScript } from "./fetch-script";

/** What that script needs, and itself as the last. A module test has no build. */
declare const __LATE_PAGE_SCRIPTS__: string | undefined;

const RETRY_MS = 15_000;

let announce: () => void;

/** Ends when they have run. Without a build they run with the page. */
export const latePage = new Promise<void>((resolve) => {
  announce = resolve;
});

/** Nobody asked for them, so nobody is told of a failure: they are asked for until they come. */
export async function runLatePage(): Promise<void> {
  const scripts: string[] = typeof __LATE_PAGE_SCRIPTS__ === "string" ? JSON.parse(__LATE_PAGE_SCRIPTS__) : [];
  const fetchAll = () => Promise.all(scripts.map((file) => fetchScript(file)));
  while (!(await fetchAll().catch(() => undefined))) await sleep(RETRY_MS);
  globalThis.TarkelModules?.[scripts.at(-1) ?? ""]?.();
  announce();
}
