/*
 * Names the bridge members this pane's code may use and makes a transport of two of them, with
 * `fetchRetry` serving as `request`.
 */
import type { Bridge } from "../../../contracts/bridge";
import type { Transport } from "../../../lib/net/api";

export type AccessBridge = Bridge<
  "getState" | "getElements" | "fetchRetry" | "readJsonSafe" | "showToast" | "skeletonHtml" | "errorStateHtml"
>;

export function transportOf({ fetchRetry, readJsonSafe }: AccessBridge): Transport {
  return { request: fetchRetry, readJsonSafe };
}
