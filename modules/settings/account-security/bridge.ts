/*
 * Keeps the one bridge this module's code shares. `useBridge` must run before the first `app()`,
 * which throws otherwise; a later call replaces the bridge.
 */
import type { Bridge } from "../../../contracts/bridge";
import type { Host } from "../../../contracts/host";
import { requireBridge } from "../../../lib/publish";

export type SecurityBridge = Bridge<"getElements" | "openProfileDialog"> & { host: Host };

let bridge: SecurityBridge | undefined;

export function useBridge(next: SecurityBridge): void {
  bridge = requireBridge("TarkelAccountSecurity", next);
}

export function app(): SecurityBridge {
  if (!bridge) throw new Error("TarkelAccountSecurity bridge is not configured");
  return bridge;
}
