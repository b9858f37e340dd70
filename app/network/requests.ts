/*
 * Wraps `fetch` with a time limit, with retries or with the offline operations module, and turns
 * responses into replies without throwing when a body cannot be read.
 */
import type { Reply } from "../../contracts/reply";
import { decodeReply, unconfirmed } from "../../lib/net/api";
import { takeText } from "../../lib/net/reply-text";
import { describeRequest, withinLimit, withRetries } from "../../lib/net/request";

export async function readJsonSafe(response: Response): Promise<Reply> {
  let text: string;
  try {
    text = await takeText(response);
  } catch (error) {
    const errorName = error instanceof Error ? error.name : "";
    // A body can break off after its status has arrived. The reply then counts as unconfirmed, and
    // `errorName` lets the caller tell an abort from other failures.
    return { ...unconfirmed(`Ошибка сети (${response.status || "нет ответа"})`), errorName };
  }
  return decodeReply(text, response.status);
}

export function fetchWithTimeout(
  input: RequestInfo | URL,
  init: RequestInit | undefined,
  limitMs: number,
): Promise<Response> {
  // The caller's own signal goes into `withinLimit`. The signal that comes back is put last, so
  // that it replaces the one in `init`; otherwise the limit could not cancel the request.
  return withinLimit(limitMs, describeRequest(input, init).signal, (signal) => fetch(input, { ...init, signal }));
}

export function fetchRetry(input: RequestInfo | URL, init?: RequestInit, tries = 3): Promise<Response> {
  // The arrow looks `fetch` up at each attempt, so a replaced global is respected.
  return withRetries((...request) => fetch(...request), input, init, tries);
}

export function fetchScoped(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  // Without that module, or when it returns nothing, the request goes out as usual.
  return globalThis.TarkelOfflineOperations?.read(input, init) ?? fetch(input, init);
}
