import type { JsonAnswer, WorkdayContext } from "../context";

const LEASED_READ = /^\/api\/work-day(?:\/city-duels)?\?/;

export function isDenied({ status }: Response): boolean {
  return status === 401 || status === 403;
}

/** The day and the arena are read through the offline layer: their commands stand on the lease that it keeps. */
export async function requestJson(
  { server, readLiveReply }: WorkdayContext,
  url: string,
  init?: RequestInit,
): Promise<JsonAnswer> {
  const isLeasedRead = (init?.method ?? "GET").toUpperCase() === "GET" && LEASED_READ.test(url);
  const offline = isLeasedRead ? globalThis.TarkelOfflineOperations : undefined;
  const response = await (offline ? offline.read(url, init) : server.request(url, init));
  const isDay = isLeasedRead && url.startsWith("/api/work-day?");
  return { response, data: await (isDay ? readLiveReply(response) : server.readJsonSafe(response)) };
}

/** Gives up after 20 s unless told otherwise; the caller's own signal works too. */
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
    return await requestJson(context, url, { ...init, signal: controller.signal });
  } catch (error) {
    throw isLate ? new Error("Сервер не ответил за 20 секунд") : error;
  } finally {
    context.clearTimer(timer);
    init.signal?.removeEventListener("abort", followCaller);
  }
}
