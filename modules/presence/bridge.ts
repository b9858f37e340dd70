/*
 * Holds the one bridge that the page hands over and gives it to callers on request. keepBridge has
 * to run first; a later call replaces the earlier bridge.
 */
import type { Bridge } from "../../contracts/bridge";
import type { RouteTable } from "../../contracts/route";
import type { Transport } from "../../lib/net/api";

type Forwarded = "getState" | "getElements" | "currentCity" | "selectCity" | "showToast";

export interface PresenceBridge extends Bridge<Forwarded | "refreshDayStatus" | "mergeServerShifts">, Transport {
  getRoutes(): RouteTable;
  avatarColor(seed: string): string;
  initials(name: string): string;
  currentUserId(): string;
  setTimer(run: () => void, ms: number): number;
  clearTimer(timer: number | undefined): void;
  setInterval(run: () => void, ms: number): number;
  setRouteHash(route: string): void;
}

let bound: PresenceBridge | undefined;

export function keepBridge(next: PresenceBridge): void {
  bound = next;
}

/**
 * Throws instead of returning undefined, so a wrong start order shows at the first use.
 */
export function bridge(): PresenceBridge {
  if (!bound) throw new Error("TarkelPresence bridge is not bound");
  return bound;
}

/**
 * Only the table's own keys match, so a route such as "constructor" gives "". An empty eyebrow
 * falls through to the title.
 */
export function routeLabel(route: string): string {
  const entry = Object.entries(bridge().getRoutes()).find(([key]) => key === route)?.[1];
  return entry?.eyebrow || entry?.title || "";
}
