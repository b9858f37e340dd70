// The media CDN passes only GET requests, so a JSON write travels there in numbered parts inside a header.
import { b64urlToBuf, bufToB64url } from "../../../lib/net/base64url";
import { describeRequest } from "../../../lib/net/request";
import { asNumber, asRecord, asText, isRecord } from "../../../lib/parse";
import { refuseForeignRequest } from "./account-fence";

const PART_BYTES = 2048;
/**
 * At 2048 bytes a part, this makes 16 parts at most.
 */
const MAX_BODY_BYTES = 32_768;
/**
 * The chunk is encoded twice. 2048 bytes give about 2,730 characters, and the packet around them
 * is encoded again. 4096 characters hold 3072 bytes of JSON, which leaves some 340 for the id,
 * method, path, hash and field names, so a long path can exceed the limit.
 */
const MAX_PACKET_LENGTH = 4096;

const encoder = new TextEncoder();

function refusal(status: number, errorCode: string, error: string): Response {
  const headers = { "Content-Type": "application/json", "Cache-Control": "no-store" };
  return new Response(JSON.stringify({ ok: false, errorCode, error }), { status, headers });
}

function hex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
}

/** The bytes of the write's JSON object, or the reason why it cannot travel. */
async function readBody(input: RequestInfo | URL, init?: RequestInit): Promise<Uint8Array<ArrayBuffer> | Response> {
  const { method, request } = describeRequest(input, init);
  const type = new Headers(init?.headers ?? request?.headers).get("Content-Type")?.toLowerCase() ?? "";
  // The body in `init` wins over that of the Request. The clone leaves the caller's Request
  // unread.
  const body = init?.body ?? (await request?.clone().text()) ?? "";
  // A POST with neither body nor type travels as "{}". A DELETE without a type does not qualify
  // and is refused below.
  const isBarePost = method === "POST" && !body && !type;
  if (!isBarePost && !type.startsWith("application/json")) {
    return refusal(503, "CDN_JSON_REQUIRED", "Этот формат пока недоступен через резервный маршрут");
  }
  if (typeof body !== "string") return refusal(400, "CDN_INVALID_COMMAND", "Ожидается JSON");
  const text = body || "{}";
  try {
    if (!isRecord(JSON.parse(text))) return refusal(400, "CDN_INVALID_COMMAND", "Ожидается JSON-объект");
  } catch {
    return refusal(400, "CDN_INVALID_COMMAND", "Некорректный JSON");
  }
  const bytes = encoder.encode(text);
  // The limit counts encoded bytes, not characters: a Cyrillic letter takes two.
  if (bytes.length <= MAX_BODY_BYTES) return bytes;
  return refusal(413, "CDN_COMMAND_TOO_LARGE", "Запрос слишком большой для резервного маршрута");
}

function unpackReply(reply: Record<string, unknown>): Response {
  const status = asNumber(reply.status, 502);
  const headers = new Headers(Array.isArray(reply.headers) ? reply.headers : []);
  headers.set("Cache-Control", "no-store");
  const bytes = b64urlToBuf(asText(reply.body));
  // The Response constructor throws if one of these statuses comes with a body.
  return new Response([204, 205, 304].includes(status) ? null : bytes, { status, headers });
}

export function createCommandTunnel(send: typeof fetch) {
  // Memory alone keeps the ids that inSession will not store, and those for which storage fails.
  const pendingIds = new Map<string, string>();

  /** The signature of a sign-in is a hash over a password, so it never reaches the device's storage. */
  function inSession<Result>(signature: string, use: (key: string) => Result): Result | undefined {
    if (/^\w+:\/(auth\/|api\/(my\/password|users))/.test(signature)) return undefined;
    try {
      // Access to sessionStorage can throw; the id then lasts only as long as the page.
      return use(`tarkel.cdn.pending:${signature}`);
    } catch {
      return undefined;
    }
  }

  /** An unconfirmed write keeps its id, also over a reload, so the server applies a repeat at most once. */
  function claimId(signature: string): string {
    const id =
      pendingIds.get(signature) ??
      inSession(signature, (key) => sessionStorage.getItem(key)) ??
      hex(crypto.getRandomValues(new Uint8Array(16)));
    pendingIds.set(signature, id);
    inSession(signature, (key) => sessionStorage.setItem(key, id));
    return id;
  }

  function releaseId(signature: string): void {
    pendingIds.delete(signature);
    inSession(signature, (key) => sessionStorage.removeItem(key));
  }

  return async function tunnel(url: URL, input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    const { method, signal } = describeRequest(input, init);
    const bytes = await readBody(input, init);
    if (bytes instanceof Response) return bytes;
    const path = url.pathname + url.search;
    const sha256 = hex(new Uint8Array(await crypto.subtle.digest("SHA-256", bytes)));
    // The same method, path, query and body give the same signature and so find the pending id
    // again. One changed byte makes it a new command.
    const signature = `${method}:${path}:${sha256}`;
    const id = claimId(signature);
    // The text is at least "{}", so there is at least one part; 3000 bytes make two.
    const count = Math.ceil(bytes.length / PART_BYTES);

    for (let index = 0; index < count; index++) {
      // The last part applies the whole write, for whoever is signed in by then.
      const foreign = refuseForeignRequest(method, url);
      // The id stays claimed, so the same write can go out under it later.
      if (foreign) return foreign;
      const chunk = bufToB64url(bytes.subarray(index * PART_BYTES, (index + 1) * PART_BYTES));
      const packet = bufToB64url(encoder.encode(JSON.stringify({ id, method, path, index, count, sha256, chunk })));
      if (packet.length > MAX_PACKET_LENGTH)
        return refusal(413, "CDN_COMMAND_TOO_LARGE", "Адрес запроса слишком длинный");
      const response = await send(`/api/cdn-command?r=${id}&part=${index}`, {
        headers: { Accept: "application/json", "X-Tarkel-Command": packet },
        credentials: "same-origin",
        cache: "no-store",
        redirect: "error",
        signal,
      });
      // Only the clone is read, so that the response itself can still be handed to the caller
      // below. A body that is not JSON counts as an empty record.
      const reply = await response
        .clone()
        .json()
        .then(asRecord, () => asRecord(null));
      if (reply.complete === true) {
        const result = unpackReply(reply);
        // After a 5xx the write may or may not have been applied, so its id is kept for the
        // repeat. Anything lower, a 409 included, settles the command.
        if (result.status < 500) releaseId(signature);
        return result;
      }
      // Without "staged" the server has not taken this part, so the rest are not sent.
      if (!response.ok || reply.staged !== true) return response;
    }
    // Every part was staged but none brought a result. The id stays claimed.
    return refusal(409, "CDN_RESULT_UNCERTAIN", "Обновите данные перед повторным сохранением");
  };
}
