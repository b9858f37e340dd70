import type { Reply } from "../../contracts/reply";
import { sleep } from "../../lib/async";
import { describeRequest, isGatewayFailure, isReadMethod, withinLimit } from "../../lib/net/request";
import { isRecord, parseJson } from "../../lib/parse";

function unconfirmed(error: string): Reply {
  return { ok: false, error, errorCode: "RESPONSE_UNCONFIRMED", receiptUnknown: true };
}

/** A proxy's error page or an empty body means "unknown", never "refused": the request may have been applied. */
export async function readJsonSafe(response: Response): Promise<Reply> {
  let text: string;
  try {
    text = await response.text();
  } catch (error) {
    const errorName = error instanceof Error ? error.name : "";
    return { ...unconfirmed(`Ошибка сети (${response.status || "нет ответа"})`), errorName };
  }
  const reply = parseJson(text);
  return isRecord(reply) ? reply : unconfirmed(`Нет подтверждения сервера (${response.status || "сеть"})`);
}

export function fetchWithTimeout(
  input: RequestInfo | URL,
  init: RequestInit | undefined,
  limitMs: number,
): Promise<Response> {
  return withinLimit(limitMs, describeRequest(input, init).signal, (signal) => fetch(input, { ...init, signal }));
}

/** Repeats reads only. The recovery of a write belongs to its caller, who holds its key. */
export async function fetchRetry(input: RequestInfo | URL, init?: RequestInit, tries = 3): Promise<Response> {
  const { method, signal } = describeRequest(input, init);
  if (!isReadMethod(method)) return fetch(input, init);
  let failure: unknown = new Error("Ошибка сервера (сеть)");
  for (let attempt = 1; attempt <= tries; attempt++) {
    if (signal?.aborted) throw new DOMException("Aborted", "AbortError");
    try {
      const response = await fetchWithTimeout(input, init, 12_000);
      if (!isGatewayFailure(response.status)) return response;
      failure = new Error(`Ошибка сервера (${response.status})`);
    } catch (error) {
      if (signal?.aborted) throw error;
      failure = error;
    }
    if (attempt < tries) await sleep(500 * attempt);
  }
  throw failure;
}

export function fetchScoped(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  return globalThis.TarkelOfflineOperations?.read(input, init) ?? fetch(input, init);
}
