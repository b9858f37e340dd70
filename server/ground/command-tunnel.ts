// The media CDN passes only GET requests, so there a JSON write arrives as numbered packets in a header.
import { sha256Hex } from "../../lib/canonical-json";
import { DAY_MS } from "../../lib/durations";
import { asNumber, asRecord, asText, parseJson } from "../../lib/parse";
import { fromBase64, toBase64 } from "./bytes";
import { type Caller, type Http, Refusal } from "./http";
import { worldRecords } from "./records";
import { isSignedIn, noCity } from "./rights";
import { type Route, read } from "./route";
import { handOutToken, tokenOf } from "./sessions";

const CHUNK_BYTES = 2048;
/**
 * With 2048 bytes a chunk, a body can have at most 32768 bytes.
 */
const MAX_CHUNKS = 16;
/**
 * Counted from the first packet, not from the completion. Until then a resent packet gets the kept
 * answer.
 */
const KEPT_MS = DAY_MS;

interface Completion {
  status: number;
  headers: [string, string][];
  body: string;
}

interface Command {
  /** Method, path, digest and length: what every packet of one id must agree on. */
  signature: string;
  /**
   * Keyed by index, so a packet that is sent twice replaces itself and the size counts distinct
   * packets.
   */
  chunks: Map<number, Uint8Array<ArrayBuffer>>;
  startedAt: number;
  /**
   * The promise is kept, not its result, so a packet that arrives during the run waits for the
   * same answer.
   */
  completion?: Promise<Completion>;
}

type Packet = ReturnType<typeof readPacket>;
type Dispatch = (request: Request, caller: Caller) => Response | Promise<Response>;

function invalid(): Refusal {
  return new Refusal(400, "Запрос повреждён в пути. Повтори сохранение", { errorCode: "CDN_INVALID_COMMAND" });
}

function readPacket(http: Http) {
  const header = fromBase64(http.req.header("X-Tarkel-Command") ?? "");
  const fields = asRecord(header && parseJson(new TextDecoder().decode(header)));
  const [id, method, sha256] = [asText(fields.id), asText(fields.method), asText(fields.sha256)];
  // The fallback of -1 fails the range test below, so a packet without an index is not taken for
  // the first.
  const [index, count] = [asNumber(fields.index, -1), asNumber(fields.count)];
  const chunk = fromBase64(asText(fields.chunk));
  const path = asText(fields.path);
  const sound =
    /^[0-9a-f]{32}$/.test(id) &&
    ["POST", "PUT", "PATCH", "DELETE"].includes(method) &&
    path.startsWith("/") &&
    [index, count].every(Number.isInteger) &&
    index >= 0 &&
    index < count &&
    count <= MAX_CHUNKS;
  if (!sound || !chunk || chunk.length > CHUNK_BYTES) throw invalid();
  // Joined as text, with the leading slash demanded above, the path cannot change the host.
  // Parsing also resolves dots, so "/api/../logout" becomes "/logout" and fails the next test.
  const url = new URL(new URL(http.req.url).origin + path);
  if (!url.pathname.startsWith("/api/")) throw invalid();
  return { id, method, url, index, count, sha256, chunk };
}

const commandsOf = worldRecords("ground.commands", () => new Map<string, Command>());

/** The write inside passes its own route, and so its own rights. */
export function commandTunnel(dispatch: Dispatch): Route {
  async function run(http: Http, packet: Packet, command: Command): Promise<Completion> {
    // Packets may arrive in any order; the map keeps that of arrival.
    const chunks = [...command.chunks].sort(([a], [b]) => a - b).map(([, chunk]) => chunk);
    const body = await new Blob(chunks).arrayBuffer();
    // Tested before the dispatch, so a body that was put together wrongly reaches no route.
    if ((await sha256Hex(body)) !== packet.sha256) throw invalid();
    const token = tokenOf(http);
    // The constructed request carries no cookie, so the jar brings the session in and takes a
    // changed token out.
    const cookieJar = { token };
    const init = { method: packet.method, headers: { "Content-Type": "application/json" }, body };
    const response = await dispatch(new Request(packet.url, init), { address: http.env.address, cookieJar });
    if (cookieJar.token !== token) handOutToken(http, cookieJar.token);
    return {
      status: response.status,
      // The page reads these, so the session cookie must not be among them.
      headers: [...response.headers].filter(([name]) => name !== "set-cookie"),
      body: toBase64(new Uint8Array(await response.arrayBuffer())),
    };
  }

  async function receive(http: Http): Promise<Response> {
    const commands = commandsOf(http.var.world);
    const now = http.var.world.now();
    for (const [slot, { startedAt }] of commands) if (now - startedAt > KEPT_MS) commands.delete(slot);

    const packet = readPacket(http);
    const slot = `${http.var.account.accountId} ${packet.id}`;
    const signature = [packet.method, packet.url, packet.sha256, packet.count].join(" ");
    const command: Command = commands.get(slot) ?? { signature, chunks: new Map(), startedAt: now };
    // Thrown before anything is stored, so a packet that disagrees leaves the command under its id
    // as it was.
    if (command.signature !== signature) throw invalid();
    commands.set(slot, command);
    command.chunks.set(packet.index, packet.chunk);
    if (command.chunks.size < packet.count) return http.json({ ok: true, staged: true });

    // Nothing is awaited between storing the chunk and this assignment, so two copies of the last
    // packet cannot both start a run. Only a thrown error frees the id; an answer such as 403 is a
    // completion and is kept.
    command.completion ??= run(http, packet, command).catch((error: unknown) => {
      commands.delete(slot);
      throw error;
    });
    return http.json({ ok: true, complete: true, ...(await command.completion) });
  }

  return read("GET /api/cdn-command", { who: isSignedIn, find: noCity, reply: ({ http }) => receive(http) });
}
