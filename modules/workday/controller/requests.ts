import type { JsonAnswer, WorkdayBridge, WorkdayContext } from "../context";

const ARENA_READ = /^\/api\/work-day\/(?:duels(?:$|[?/])|city-duels(?:$|\?))/;

/** The arena's reads go through the offline layer where there is one: it answers a saved copy when the network fails. */
export async function requestJson(bridge: WorkdayBridge, url: string, init?: RequestInit): Promise<JsonAnswer> {
  const isArenaRead = (init?.method ?? "GET").toUpperCase() === "GET" && ARENA_READ.test(url);
  const offline = isArenaRead ? globalThis.TarkelOfflineOperations : undefined;
  const response = await (offline ? offline.read(url, init) : bridge.fetch(url, init));
  return { response, data: await bridge.readJsonSafe(response) };
}

export async function requestJsonTimed(
  context: WorkdayContext,
  url: string,
  init: RequestInit = {},
  timeoutMs = 20_000,
): Promise<JsonAnswer> {
  const controller = new AbortController();
  const followCaller = () => controller.abort(init.signal?.reason);
  let isLate = false;
  const timer = context.setTimer(() => {
    isLate = true;
    controller.abort();
  }, timeoutMs);
  if (init.signal?.aborted) followCaller();
  init.signal?.addEventListener("abort", followCaller);
  try {
    return await context.requestJson(url, { ...init, signal: controller.signal });
  } catch (error) {
    throw isLate ? new Error("Сервер не ответил за 20 секунд") : error;
  } finally {
    context.clearTimer(timer);
    init.signal?.removeEventListener("abort", followCaller);
  }
}
