import { sleep } from "../../../lib/async";
import { noteOwnRecords } from "../../../lib/dom/still-rows";
import { later } from "../../../lib/net/later";
import { noteWrite } from "../../../lib/net/own-writes";
import { peekText, wholeReply } from "../../../lib/net/reply-text";
import { describeRequest, isGatewayFailure, isReadMethod, withinLimit } from "../../../lib/net/request";
import { hearServerClock } from "../../../lib/net/server-clock";
import { isDeviceOnly } from "../../../lib/net/silent-line";
import { refuseForeignRequest } from "./account-fence";
import { isAllowedWrite, isRefused, isWrite, type Route } from "./allowed-writes";

/** Only one of the reserve hosts needs it. */
const createCommandTunnel = later(() => import("./command-tunnel"), "createCommandTunnel");

const READ_LIMIT_MS = 15_000;
const RETRY_PAUSE_MS = 350;

/** Settles when the whole body is here. It reads the copy that later readers share; the response stays readable. */
export async function waitForBody(response: Response): Promise<void> {
  await peekText(response);
}

/** Files may take as long as they need, and a part of a tunnelled write only looks like a read. */
function isSafeRead(method: string, path: string): boolean {
  if (!isReadMethod(method) || !path.startsWith("/api/") || path.startsWith("/api/cdn-command")) return false;
  return !/^\/api\/[^/]+\/(.*\/)?(files|download|stream|media|attachments)(\/|$)/.test(path);
}

function readOnlyReply(): Response {
  const error = "Операция с файлами недоступна через резервный маршрут";
  return new Response(
    JSON.stringify({ ok: false, error, errorCode: "EDGE_FILE_ROUTE_UNAVAILABLE", edgeReadOnly: false }),
    {
      status: 503,
      headers: {
        "Content-Type": "application/json; charset=utf-8",
        "Cache-Control": "no-store",
        "X-Tarkel-Edge-Read-Only": "1",
      },
    },
  );
}

/** Before anybody reads what has come of the write. */
async function noted(path: string, sent: Promise<Response>): Promise<Response> {
  try {
    const response = await sent;
    const isReply = /json/i.test(response.headers.get("Content-Type") ?? "");
    if (isReply) noteOwnRecords(await peekText(response).catch(() => ""));
    return response;
  } finally {
    noteWrite(path);
  }
}

export function createEdgeFetch(route: Route, platformFetch: typeof fetch): typeof fetch {
  let tunnel: ReturnType<typeof createCommandTunnel> | undefined;

  async function sendThroughTunnel(...request: Parameters<Awaited<NonNullable<typeof tunnel>>>): Promise<Response> {
    tunnel ??= createCommandTunnel(platformFetch);
    // Its script may be lost on the way. The next write asks for it anew.
    tunnel.catch(() => {
      tunnel = undefined;
    });
    return (await tunnel)(...request);
  }

  async function readWithOneRetry(input: RequestInfo | URL, init: RequestInit | undefined, caller?: AbortSignal) {
    const attempt = () =>
      withinLimit(READ_LIMIT_MS, caller, async (signal) => {
        const sentAt = Date.now();
        const response = await platformFetch(input, { ...init, signal });
        const isServers = /json/i.test(response.headers.get("Content-Type") ?? "");
        // A café's sign-in page tells the time of its router, and a phone may have slept over the answer: the next check
        // would be dated years or hours back.
        const isPrompt = Date.now() - sentAt <= READ_LIMIT_MS;
        if (isServers && isPrompt && init?.cache === "no-store") hearServerClock(response);
        return isServers && response.body ? wholeReply(response) : response;
      });
    try {
      const response = await attempt();
      if (!isGatewayFailure(response.status)) return response;
      response.body?.cancel().catch(() => {});
    } catch (error) {
      if (caller?.aborted || (error instanceof DOMException && error.name === "AbortError")) throw error;
    }
    await sleep(RETRY_PAUSE_MS);
    caller?.throwIfAborted();
    return attempt();
  }

  return async (input, init) => {
    const { method, ownUrl, signal } = describeRequest(input, init);
    if (!ownUrl) return platformFetch(input, init);
    const refusal = refuseForeignRequest(method, ownUrl);
    if (refusal) return refusal;
    if (isDeviceOnly(signal)) throw new TypeError("The request was for the device alone");
    const path = ownUrl.pathname;
    if (route === "cdn" && isWrite(method) && isAllowedWrite(route, method, path)) {
      return noted(path, sendThroughTunnel(ownUrl, input, init));
    }
    if (isRefused(route, method, ownUrl)) return readOnlyReply();
    if (isSafeRead(method, path)) {
      const response = await readWithOneRetry(input, init, signal);
      // It may have been sent late or anew, and so for whoever has signed in since.
      return refuseForeignRequest(method, ownUrl) ?? response;
    }
    const sent = platformFetch(input, init);
    return isWrite(method) ? noted(path, sent) : sent;
  };
}
