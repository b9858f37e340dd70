/*
 * Builds the bridge that the palette works through and exposes its `setup` as
 * `setupCommandPalette`. Some bridge members are forwarded by name; the rest wrap browser calls or
 * the search request defined here.
 */
import type { SearchResult } from "../../contracts/search";
import { createIcons, forward } from "../../lib/bridge";
import { expose } from "../../lib/globals";
import { asRecord } from "../../lib/parse";
import { commandPalette } from "./index";

/** The palette words its message by the error's `status` and `name`. */
async function search(query: string, { signal }: { signal?: AbortSignal } = {}): Promise<SearchResult[]> {
  const init = { headers: { Accept: "application/json" }, cache: "no-store", signal } as const;
  const response = await fetch(`/api/search?q=${encodeURIComponent(query)}`, init);
  // A body that is not JSON becomes null and ends in the error below. This catch also swallows an
  // abort during reading, so the signal is checked next.
  const { ok, results } = asRecord(await response.json().catch(() => null));
  if (signal?.aborted) throw signal.reason;
  // All three must hold: a reply with status 200 but without `ok: true` still throws, with
  // `status` 200.
  if (response.ok && ok === true && Array.isArray(results)) return results;
  throw Object.assign(new Error("Search request failed"), { status: response.status });
}

export function startCommandPalette(): void {
  const bridge = {
    ...forward("getDocument", "getState", "getElements", "escapeHtml", "showToast", "setCurrentCity"),
    ...forward("canApprove", "canSeeDir", "canSeeHistory", "currentCity"),
    ...forward(
      "openLeadDialog",
      "openInterviewDialog",
      "openExpenseDialog",
      "openInventoryDialog",
      "openEmployeeDialog",
    ),
    setRouteHash(route: string): void {
      location.hash = route;
    },
    createIcons,
    requestFrame: (callback: () => void) => requestAnimationFrame(callback),
    setTimer: (callback: () => void, delayMs: number) => window.setTimeout(callback, delayMs),
    clearTimer: (timer: number | undefined) => clearTimeout(timer),
    // It bubbles, so listeners on ancestors of the element hear the change too.
    dispatchChange: (element: Element) => element.dispatchEvent(new Event("change", { bubbles: true })),
    search,
    logError: (...details: unknown[]) => console.error(...details),
  };
  expose({ setupCommandPalette: commandPalette.bind(bridge).setup });
}
