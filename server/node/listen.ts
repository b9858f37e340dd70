import { once } from "node:events";
import { createServer as createHttpServer } from "node:http";
import { brotliCompressSync, constants, gzipSync } from "node:zlib";
import { getRequestListener } from "@hono/node-server";
import { RESPONSE_ALREADY_SENT } from "@hono/node-server/utils/response";
import type { CrmServer } from "../create-server";
import { DUE_WORK } from "../domains";
import { runDueWork } from "../ground/due-work";
import { Refusal } from "../ground/http";
import { ConnectionCut } from "../testing/faults";
import type { KeptData } from "./kept";

const WORTH_COMPRESSING_BYTES = 1024;
const DUE_WORK_TICK_MS = 15_000;

// A browser quietly sends a request again when a kept connection just closes. A broken answer it reports.
const BROKEN_ANSWER = "HTTP/1.1 200 OK\r\nContent-Length: 1\r\nContent-Length: 2\r\n\r\n";

interface Listening {
  url: string;
  close(): Promise<void>;
}

/**
 * The listener's requests only look like one: the platform's `Request` refuses to copy them, as the body's limit does
 * wherever no length is told.
 */
function platformRequest({ method, url, headers, body, signal }: Request): Request {
  const init: RequestInit & { duplex: "half" } = { method, headers, body, signal, duplex: "half" };
  return new Request(url, init);
}

/** Takes no longer than gzip, and finds what repeats across a whole reply: a month's analysis shrinks to a third of it. */
function brotli(body: Uint8Array) {
  const params = { [constants.BROTLI_PARAM_QUALITY]: 5, [constants.BROTLI_PARAM_SIZE_HINT]: body.length };
  return brotliCompressSync(body, { params });
}

/** A busy day is read every few seconds over a phone line, and its JSON shrinks tenfold. */
async function compressed(request: Request, response: Response): Promise<Response> {
  const headers = new Headers(response.headers);
  const isText = /json|text/.test(headers.get("Content-Type") ?? "") && !headers.has("Content-Encoding");
  const accepted = request.headers.get("Accept-Encoding")?.split(/[\s,;]+/) ?? [];
  const encoding = ["br", "gzip"].find((each) => accepted.includes(each));
  if (!isText || !response.body || !encoding) return response;
  let body = new Uint8Array(await response.arrayBuffer());
  if (body.length >= WORTH_COMPRESSING_BYTES) {
    body = encoding === "br" ? brotli(body) : gzipSync(body);
    headers.delete("Content-Length");
    headers.set("Content-Encoding", encoding);
    headers.set("Vary", "Accept-Encoding");
  }
  return new Response(body, { status: response.status, headers });
}

export interface ListenOptions {
  host?: string;
  port?: number;
  tellsTime?(): boolean;
  /** Where the world is kept. Nothing is confirmed before it is there. */
  data?: Pick<KeptData, "save" | "saveSoon" | "isBehind">;
}

type Data = NonNullable<ListenOptions["data"]>;

async function store(data: Data, { method, url }: Request): Promise<void> {
  try {
    await data.save();
  } catch (error) {
    console.error(`server: ${method} ${new URL(url).pathname} was not stored`, error);
    throw new Refusal(503, "Сервер не смог сохранить запись на свой диск. Повтори позже");
  }
}

/**
 * What was not stored is not confirmed. It may be sent again: the key brings the same answer, once there is room. Until then
 * nothing more is taken, nor is anything read, or the page would take what only the memory holds for safe and drop its own
 * copy.
 */
async function onceStored(data: Data, request: Request, ask: () => Promise<Response>): Promise<Response> {
  const { pathname } = new URL(request.url);
  // The site's own forms answer a failure with a page, and so store by themselves.
  const isSite = !/^\/(api|auth)\//.test(pathname);
  let answer: Response | undefined;
  try {
    if (data.isBehind() && !isSite) await store(data, request);
    answer = await ask();
    const isRead =
      ["GET", "HEAD"].includes(request.method) &&
      !answer.headers.has("Set-Cookie") &&
      !request.headers.has("X-Tarkel-Command");
    // Whoever has signed out or shared a picture is sent on.
    const confirms = isSite ? answer.status === 303 : !isRead || data.isBehind();
    if (isRead || isSite) data.saveSoon();
    if (confirms && answer.status < 400) await store(data, request);
    return answer;
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    const { message, status } = error;
    if (isSite) return new Response(message, { status, headers: { "Content-Type": "text/plain; charset=utf-8" } });
    // With a new password the memory knows the device by its new cookie only.
    const headers = answer?.headers.getSetCookie().map((cookie): [string, string] => ["Set-Cookie", cookie]);
    return Response.json({ ok: false, error: message }, { status, headers });
  }
}

/** Port 0 takes any free one. While `tellsTime` says no, the answers name no moment: a test is moving the clocks. */
export async function listen(
  server: CrmServer,
  { host = "127.0.0.1", port = 0, tellsTime = (): boolean => true, data }: ListenOptions = {},
): Promise<Listening> {
  const listener = getRequestListener(
    async (request, { incoming: { socket } }) => {
      try {
        const caller = { address: socket.remoteAddress ?? "", store: data && (() => store(data, request)) };
        const ask = async () => server.fetch(platformRequest(request), caller);
        const answer = await (data ? onceStored(data, request, ask) : ask());
        // In a test the server's clock is not this machine's.
        answer.headers.set("Date", tellsTime() ? new Date(server.world.now()).toUTCString() : "");
        return await compressed(request, answer);
      } catch (error) {
        if (!(error instanceof ConnectionCut)) throw error;
        socket.end(BROKEN_ANSWER);
        return RESPONSE_ALREADY_SENT;
      }
    },
    { overrideGlobalObjects: false },
  );
  const http = createHttpServer(listener).listen(port, host);
  await once(http, "listening");
  const dueWorkTimer = setInterval(() => {
    runDueWork(server.world, DUE_WORK);
    data?.saveSoon();
  }, DUE_WORK_TICK_MS).unref();
  const address = http.address();
  const shownHost = host.includes(":") ? `[${host}]` : host;
  return {
    url: `http://${shownHost}:${typeof address === "object" ? address?.port : port}`,
    async close() {
      clearInterval(dueWorkTimer);
      http.close().closeAllConnections();
      await once(http, "close");
    },
  };
}
