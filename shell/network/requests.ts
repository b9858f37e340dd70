/*
 * Two ways to call `fetch`: one under a time limit that also receives the caller's signal, one
 * that asks `TarkelOfflineOperations` first where it is loaded.
 */
import { describeRequest, withinLimit } from "../../lib/net/request";

export function fetchWithTimeout(
  input: RequestInfo | URL,
  init: RequestInit | undefined,
  limitMs: number,
): Promise<Response> {
  return withinLimit(limitMs, describeRequest(input, init).signal, (signal) => fetch(input, { ...init, signal }));
}

export function fetchScoped(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  return globalThis.TarkelOfflineOperations?.read(input, init) ?? fetch(input, init);
}
