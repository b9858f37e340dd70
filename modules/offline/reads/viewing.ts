// When the viewer may open and when it has to close. Its drawing is in `viewer/` and loads on first use.
import { globals } from "../../../lib/globals";
import type { Fence } from "./fence";
import type { Lookups } from "./lookups";
import { family } from "./policy";
import { validTime } from "./time";

const RECHECK_MS = 1000;

/**
 * One viewer is open at a time, and its abort controller stands for its lifetime: aborting it
 * stops the timer below.
 */
export function createViewing(fence: Fence, lookups: Lookups) {
  let open: { lifetime: AbortController; listsChat: boolean } | undefined;

  function close(): void {
    open?.lifetime.abort();
    open = undefined;
  }

  async function show(): Promise<boolean> {
    const saved = await lookups.listSaved();
    if (!saved) return false;
    const { lease, catalogue, entries, holds } = saved;
    close();
    const viewer = { lifetime: new AbortController(), listsChat: entries.some(({ path }) => family(path) === "chat") };
    const { signal } = viewer.lifetime;
    // Compares the viewer itself, so a late timer or recheck of an earlier one cannot close the
    // one opened after it.
    const closeThis = () => open === viewer && close();
    open = viewer;

    async function recheck(): Promise<void> {
      if (!holds()) closeThis();
      // The catalogue's version matters only where a chat is listed; other viewers close on
      // `holds` alone.
      if (!viewer.listsChat || !catalogue) return;
      const now = await fence.transact("readonly", (stores) => stores.record("chatCatalog"));
      if (now?.version !== catalogue.version || !validTime(now.savedAt)) closeThis();
    }
    // A recheck that rejects, as when the transaction fails, closes the viewer too.
    const timer = setInterval(() => recheck().catch(closeThis), RECHECK_MS);
    signal.addEventListener("abort", () => clearInterval(timer));

    // With scope "s" and path "/a", a `lastId` of "s|/a" picks that entry. Otherwise the first is
    // taken, which is undefined for an empty list.
    const first = entries.find(({ path }) => `${lease.scope}|${path}` === lease.lastId) ?? entries[0];
    const view = { entries, first, notice: fence.storage.message, holds, close: closeThis, signal };
    let isShown = false;
    try {
      isShown = (await globals.showSavedReads(view)) === true;
    } finally {
      // Runs after a throw as well, so a viewer that was not shown leaves no timer behind.
      if (!isShown) closeThis();
    }
    return isShown;
  }

  async function openSaved(cold: boolean): Promise<boolean> {
    if (!cold && !fence.observe()) return false;
    try {
      return await show();
    } catch {
      fence.storage.message = "Хранилище недоступно. Сохранённый просмотр не открыт.";
      return false;
    }
  }

  return { openSaved, close };
}
