import type { Bridge } from "../../contracts/bridge";
import type { SearchResult } from "../../contracts/search";

export interface PaletteBridge
  extends Bridge<
    | "getDocument"
    | "getState"
    | "getElements"
    | "canApprove"
    | "canSeeDir"
    | "canSeeHistory"
    | "currentCity"
    | "setCurrentCity"
    | "openLeadDialog"
    | "openInterviewDialog"
    | "openExpenseDialog"
    | "openInventoryDialog"
    | "openEmployeeDialog"
    | "showToast"
  > {
  setRouteHash(route: string): void;
  requestFrame(callback: () => void): void;
  setTimer(callback: () => void, delayMs: number): number;
  clearTimer(timer: number | undefined): void;
  dispatchChange(element: Element): void;
  /** A refusal rejects with an error that carries the reply's `status`. */
  search(query: string, options?: { signal?: AbortSignal }): Promise<SearchResult[]>;
  logError(...details: unknown[]): void;
}

/** Empty until the binding, and every operation then runs against nothing. */
export let bridge: Partial<PaletteBridge> = {};

export function useBridge(next: PaletteBridge): void {
  if (typeof next !== "object" || !next) throw new TypeError("TarkelCommandPalette.bind requires a bridge object");
  bridge = next;
}

export function byId<Found extends HTMLElement = HTMLElement>(id: string): Found | undefined {
  return bridge.getDocument?.().querySelector<Found>(`#${CSS.escape(id)}`) ?? undefined;
}

export function nextFrame(callback: () => void): void {
  if (bridge.requestFrame) bridge.requestFrame(callback);
  else callback();
}

/** Answers the function that hands the focus back to whoever has it now. */
export function borrowFocus(): () => void {
  const owner = bridge.getDocument?.().activeElement;
  return () => {
    if (owner instanceof HTMLElement && owner.isConnected) owner.focus({ preventScroll: true });
  };
}
