import { sleep } from "../async";
import { oncePerRecord } from "../once";
import { isDeviceOnly, markDeviceOnly } from "./silent-line";

/** `fetch` takes an address or a request object, and its options win over the object's own. */
export function describeRequest(input: RequestInfo | URL, init?: RequestInit) {
  const request = input instanceof Request ? input : undefined;
  return {
    request,
    method: (init?.method ?? request?.method ?? "GET").toUpperCase(),
    signal: init?.signal ?? request?.signal,
    /** Only an address on the page's own origin; nothing for any other, or for one that does not parse. */
    get ownUrl() {
      return ownUrl(request?.url ?? String(input));
    },
  };
}

function parseOwn(address: string): URL | undefined {
  try {
    const url = new URL(address, location.href);
    return url.origin === location.origin ? url : undefined;
  } catch {
    return undefined;
  }
}

const KNOWN_ADDRESSES = 50;
const known = new Map<string, URL | undefined>();

/**
 * Every layer of the request chain asks about the same address, and the live refresh about the same few again and again. All
 * are given the same record, and change nothing in it.
 */
export function ownUrl(address: string): URL | undefined {
  // Any other depends on where the page is.
  if (!address.startsWith("/")) return parseOwn(address);
  if (!known.has(address)) {
    if (known.size >= KNOWN_ADDRESSES) known.clear();
    known.set(address, parseOwn(address));
  }
  return known.get(address);
}

/** One spelling for one read: its path, with the query sorted by name. */
export const sortedPath = oncePerRecord(({ pathname, search }: URL): string => {
  const params = new URLSearchParams(search);
  params.sort();
  const query = String(params);
  return query ? `${pathname}?${query}` : pathname;
});

export function isReadMethod(method: string): boolean {
  return method === "GET" || method === "HEAD";
}

/** Only the answer to these tells whether a person may: a refusal takes nothing away that they had. */
const ASKED_RIGHTS = ["/api/ops-settings", "/api/notifications/role-defaults", "/api/hiring/v2/sms-settings"];

export function tellsLostRight(status: number, path = ""): boolean {
  return status === 403 && !ASKED_RIGHTS.includes(path);
}

/** A proxy's way of saying that the server behind it is away for a moment. */
export function isGatewayFailure(status: number): boolean {
  return status === 502 || status === 503 || status === 504;
}

/** Runs a request that is really aborted when the limit passes or the caller's signal fires, whichever is first. */
export async function withinLimit<Result>(
  limitMs: number,
  callerSignal: AbortSignal | undefined,
  run: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const controller = new AbortController();
  if (isDeviceOnly(callerSignal)) markDeviceOnly(controller.signal);
  const followCaller = () => controller.abort(callerSignal?.reason);
  const timer = setTimeout(
    () => controller.abort(new DOMException("Сервер не ответил вовремя", "TimeoutError")),
    limitMs,
  );
  if (callerSignal?.aborted) followCaller();
  callerSignal?.addEventListener("abort", followCaller);
  try {
    return await run(controller.signal);
  } catch (error) {
    // Browsers differ in what an aborted body read throws; the reason always tells a time-out from an abort.
    throw controller.signal.aborted ? controller.signal.reason : error;
  } finally {
    clearTimeout(timer);
    callerSignal?.removeEventListener("abort", followCaller);
  }
}

/** Repeats reads only. The recovery of a write belongs to its caller, who holds its key. */
export async function withRetries(
  send: (input: RequestInfo | URL, init?: RequestInit) => Promise<Response>,
  input: RequestInfo | URL,
  init: RequestInit | undefined,
  tries: number,
): Promise<Response> {
  const { method, signal } = describeRequest(input, init);
  if (!isReadMethod(method)) return send(input, init);
  let failure: unknown = new Error("Ошибка сервера (сеть)");
  for (let attempt = 1; attempt <= tries; attempt++) {
    if (signal?.aborted) throw new DOMException("Aborted", "AbortError");
    try {
      const response = await withinLimit(12_000, signal, (limited) => send(input, { ...init, signal: limited }));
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
