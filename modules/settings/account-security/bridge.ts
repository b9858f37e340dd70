import type { Bridge } from "../../../contracts/bridge";
import { type Answer, exchange } from "../../../lib/net/api";
import { requireBridge } from "../../../lib/publish";

const REQUIRED_BRIDGE_METHODS = [
  "getState",
  "getElements",
  "openProfileDialog",
  "readJsonSafe",
  "escapeHtml",
  "skeletonHtml",
  "showToast",
  "askConfirm",
] as const;

export type SecurityBridge = Bridge<(typeof REQUIRED_BRIDGE_METHODS)[number]>;

let bridge: SecurityBridge | undefined;

export function useBridge(next: SecurityBridge): void {
  requireBridge("TarkelAccountSecurity", next);
  const missing = REQUIRED_BRIDGE_METHODS.filter((name) => typeof next[name] !== "function");
  if (missing.length) throw new TypeError(`TarkelAccountSecurity bridge is missing: ${missing.join(", ")}`);
  bridge = next;
}

export function app(): SecurityBridge {
  if (!bridge) throw new Error("TarkelAccountSecurity bridge is not configured");
  return bridge;
}

/** Always straight to the server: nothing of this section is queued or kept on the device. */
export function ask(method: "GET" | "POST" | "DELETE", path: string, body?: object): Promise<Answer> {
  const json = body && { headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) };
  const transport = { request: fetch.bind(globalThis), readJsonSafe: app().readJsonSafe };
  return exchange(transport, path, { method, cache: "no-store", ...json });
}
