// The media CDN passes only GET requests, so there a JSON write arrives as numbered packets in a header.
import { Hono } from "hono";
import { asNumber, asRecord, asText, parseJson } from "../../lib/parse";
import { fromBase64, toBase64, toHex } from "./bytes";
import { type Call, type Caller, Refusal, type Routes, type Scope } from "./http";
import { handOutToken } from "./sessions";

const CHUNK_BYTES = 2048;
const MAX_CHUNKS = 16;
const KEPT_MS = 24 * 3_600_000;

interface Completion {
  status: number;
  headers: [string, string][];
  body: string;
}

interface Command {
  /** Method, path, digest and length: what every packet of one id must agree on. */
  signature: string;
  chunks: Map<number, Uint8Array<ArrayBuffer>>;
  startedAt: number;
  completion?: Promise<Completion>;
}

type Packet = ReturnType<typeof readPacket>;
type Dispatch = (request: Request, caller: Caller) => Response | Promise<Response>;

function invalid(): Refusal {
  return new Refusal(400, "Запрос повреждён в пути. Повтори сохранение", { errorCode: "CDN_INVALID_COMMAND" });
}

function readPacket(call: Call) {
  const header = fromBase64(call.req.header("X-Tarkel-Command") ?? "");
  const fields = asRecord(header && parseJson(new TextDecoder().decode(header)));
  const [id, method, sha256] = [asText(fields.id), asText(fields.method), asText(fields.sha256)];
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
  const url = new URL(new URL(call.req.url).origin + path);
  if (!url.pathname.startsWith("/api/")) throw invalid();
  return { id, method, url, index, count, sha256, chunk };
}

export function commandTunnelRoutes(dispatch: Dispatch): Routes {
  const commands = new Map<string, Command>();

  async function run(call: Call, packet: Packet, command: Command): Promise<Completion> {
    const chunks = [...command.chunks].sort(([a], [b]) => a - b).map(([, chunk]) => chunk);
    const body = await new Blob(chunks).arrayBuffer();
    if (toHex(await crypto.subtle.digest("SHA-256", body)) !== packet.sha256) throw invalid();
    const { token } = call.var.session;
    const cookieJar = { token };
    const init = { method: packet.method, headers: { "Content-Type": "application/json" }, body };
    const response = await dispatch(new Request(packet.url, init), { address: call.env.address, cookieJar });
    if (cookieJar.token !== token) handOutToken(call, cookieJar.token);
    return {
      status: response.status,
      // The page reads these, so the session cookie must not be among them.
      headers: [...response.headers].filter(([name]) => name !== "set-cookie"),
      body: toBase64(new Uint8Array(await response.arrayBuffer())),
    };
  }

  return new Hono<Scope>().get("/cdn-command", async (call) => {
    const now = call.var.world.now();
    for (const [slot, { startedAt }] of commands) if (now - startedAt > KEPT_MS) commands.delete(slot);

    const packet = readPacket(call);
    const slot = `${call.var.account.accountId} ${packet.id}`;
    const signature = [packet.method, packet.url, packet.sha256, packet.count].join(" ");
    const command: Command = commands.get(slot) ?? { signature, chunks: new Map(), startedAt: now };
    if (command.signature !== signature) throw invalid();
    commands.set(slot, command);
    command.chunks.set(packet.index, packet.chunk);
    if (command.chunks.size < packet.count) return call.json({ ok: true, staged: true });

    command.completion ??= run(call, packet, command).catch((error: unknown) => {
      commands.delete(slot);
      throw error;
    });
    return call.json({ ok: true, complete: true, ...(await command.completion) });
  });
}
