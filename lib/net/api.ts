import type { Reply } from "../../contracts/reply";
import { isRecord, parseJson } from "../parse";
import { takeText } from "./reply-text";
import { withinLimit } from "./request";

export interface Transport {
  request(input: RequestInfo | URL, init?: RequestInit): Promise<Response>;
  readJsonSafe(response: Response): Promise<Reply>;
}

export interface Answer {
  response: Response;
  reply: Reply;
}

/** Without a limit a silent line would leave a button disabled for good. */
export const USUAL_LIMIT_MS = 20_000;

/** For what only adds to a page: the page waits for it, but not for one that never comes. */
export const SIDE_LIMIT_MS = 8000;

/** For a body that carries a picture or a PDF over a phone's line. */
export const UPLOAD_LIMIT_MS = 180_000;

/** 320 kbit/s. */
const SLOW_LINE_BYTES_PER_MS = 40;

/** The time that a file needs on a slow line: cut off before its end, it would only ever begin anew. */
export function uploadTimeMs(fileBytes: number): number {
  const asText = (fileBytes * 4) / 3;
  return Math.ceil(asText / SLOW_LINE_BYTES_PER_MS);
}

/** Nearly all are codes and dates, which stand as they are, and a screen asks for its address at every turn. */
function encoded(value: string): string {
  return /^[\w.-]*$/.test(value) ? value : String(new URLSearchParams({ "": value })).slice(1);
}

export function withQuery(path: string, query: Record<string, string>): string {
  const members = Object.entries(query).map(([name, value]) => `${name}=${encoded(value)}`);
  return `${path}?${members.join("&")}`;
}

function unconfirmed(error: string): Reply {
  return { ok: false, error, errorCode: "RESPONSE_UNCONFIRMED", receiptUnknown: true };
}

/** A proxy's error page or an empty body means "unknown", never "refused": the request may have been applied. */
export function decodeReply(text: string, status: number): Reply {
  const reply = parseJson(text);
  return isRecord(reply) ? reply : unconfirmed(`Нет подтверждения сервера (${status || "сеть"})`);
}

/** Never rejects: a body that breaks off is as unknown as one that makes no sense. */
export async function readJsonSafe(response: Response): Promise<Reply> {
  let text: string;
  try {
    text = await takeText(response);
  } catch (error) {
    const errorName = error instanceof Error ? error.name : "";
    return { ...unconfirmed(`Ошибка сети (${response.status || "нет ответа"})`), errorName };
  }
  return decodeReply(text, response.status);
}

/** For a read that may be answered without `ok`: it has failed when the reply tells an error. */
export function isRefusedRead({ ok, error }: Reply): boolean {
  return !(ok ?? !error);
}

/** The reply of an accepted request. Anything else throws with the server's own words, else with the fallback. */
export function accepted({ response, reply }: Answer, fallback: string): Reply {
  if (!response.ok || reply.ok !== true) throw new Error(reply.error || fallback);
  return reply;
}

/** `accepted` for a read that may be answered without `ok`. */
export function acceptedRead({ response, reply }: Answer, fallback: string): Reply {
  if (!response.ok || isRefusedRead(reply)) throw new Error(reply.error || fallback);
  return reply;
}

/** The network failed, and the answer is what the device kept of an earlier one. */
export function isSavedCopy({ response, reply }: Answer): boolean {
  return response.headers.has("X-Tarkel-Offline") || reply.offlineSavedAt !== undefined;
}

export function exchange(
  transport: Transport,
  url: string,
  init: RequestInit,
  limitMs = USUAL_LIMIT_MS,
): Promise<Answer> {
  return withinLimit(limitMs, init.signal ?? undefined, async (signal) => {
    const response = await transport.request(url, { ...init, signal });
    return { response, reply: await transport.readJsonSafe(response) };
  });
}

export function readJson(
  transport: Transport,
  path: string,
  query: Record<string, string>,
  signal?: AbortSignal,
): Promise<Answer> {
  return exchange(transport, withQuery(path, query), { cache: "no-store", signal });
}

export function sendJson(
  transport: Transport,
  method: "POST" | "PATCH" | "DELETE",
  path: string,
  body: object,
  limitMs = USUAL_LIMIT_MS,
): Promise<Answer> {
  const init = { method, headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) };
  return exchange(transport, path, init, limitMs);
}
