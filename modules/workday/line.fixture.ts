/*
 * Stands between a simulated device and the server and lets requests go wrong on the way. A
 * request is recorded, gets its fate from mishapOf at the moment of sending and goes to carry,
 * which decides whether and when the server and the caller hear of it. Tests choose the fate
 * beforehand with nextWrite or allWrites, and heal ends it for later requests. Delays run on the
 * test's clock.
 */
import type { Fetch } from "../../server/in-process";
import type { TestClock } from "./clock.fixture";

interface SentRequest {
  method: string;
  path: string;
  body: Record<string, unknown>;
}

/** What can befall one request. The first three never reach the server; a stuck one does, perhaps after later ones. */
export type Mishap =
  | "cut"
  | "busy"
  | "silence"
  | "reply-lost"
  | "reply-never"
  | "reply-garbled"
  | "reply-of-another"
  /** The browser sends it once more by itself when a kept connection breaks, and shows only the second reply. */
  | "repeated"
  | { lateByMs: number }
  | { stuckForMs: number }
  | { status: number; body: object };

/**
 * One of each kind except the fixed status reply, which needs a status and a body of the test's
 * own.
 */
export const MISHAPS: readonly Mishap[] = [
  "cut",
  "busy",
  "silence",
  "reply-lost",
  "reply-never",
  "reply-garbled",
  "reply-of-another",
  "repeated",
  { lateByMs: 6000 },
  { stuckForMs: 30_000 },
];

/** The way from one device to the server, on the test's clock. */
export function createLine(server: Fetch, clock: TestClock) {
  const never = () => new Promise<never>(() => undefined);
  const cut = () => Promise.reject(new TypeError("Нет сети — проверь подключение и повтори"));

  async function carry(url: string, init: RequestInit, mishap: Mishap | undefined): Promise<Response> {
    if (mishap === "cut") return cut();
    if (mishap === "silence") return never();
    if (mishap === "busy") return new Response("<h1>Bad gateway</h1>", { status: 502 });
    if (typeof mishap === "object" && "status" in mishap) return Response.json(mishap.body, { status: mishap.status });
    if (typeof mishap === "object" && "stuckForMs" in mishap) await clock.sleep(mishap.stuckForMs);
    // The caller's signal is taken out, so a page that gives up does not call back what it sent.
    // That is how a save stuck for 60 s can still land after the page let go of it at 20 s.
    const response = await clock.atOnce(server(url, { ...init, signal: null }));
    await clock.sleep(typeof mishap === "object" && "lateByMs" in mishap ? mishap.lateByMs : line.latencyMs);
    if (mishap === "repeated") return carry(url, init, undefined);
    if (mishap === "reply-lost") return cut();
    if (mishap === "reply-never") return never();
    if (mishap === "reply-garbled") return new Response("<h1>Войдите в сеть кафе</h1>");
    if (mishap === "reply-of-another") return Response.json({ ok: true, shift: { id: "7", client_key: "other" } });
    return response;
  }

  function fetch(url: string, init: RequestInit = {}): Promise<Response> {
    const path = new URL(url, location.href).pathname;
    const request = { method: init.method ?? "GET", path, body: JSON.parse(String(init.body ?? "{}")) };
    line.sent.push(request);
    // An abort ends only the caller's wait, while carry goes on. It is also what ends the wait for
    // a reply that never comes.
    return new Promise((resolve, reject) => {
      init.signal?.addEventListener("abort", () => reject(init.signal?.reason));
      carry(url, init, line.isOnline ? line.mishapOf(request) : "cut").then(resolve, reject);
    });
  }

  const sent: SentRequest[] = [];
  const line = {
    fetch,
    sent,
    isOnline: true,
    latencyMs: 0,
    mishapOf: (_request: SentRequest): Mishap | undefined => undefined,
    /** The bodies of the writes so far. */
    writes: () => sent.filter(({ method }) => method === "POST").map(({ body }) => body),
    nextWrite(mishap: Mishap): void {
      // The first POST pops the mishap; later ones find the array empty and get undefined. Reads
      // do not use it up.
      const once = [mishap];
      line.mishapOf = ({ method }) => (method === "POST" ? once.pop() : undefined);
    },
    allWrites(mishap: Mishap): void {
      line.mishapOf = ({ method }) => (method === "POST" ? mishap : undefined);
    },
    heal(): void {
      line.isOnline = true;
      line.mishapOf = () => undefined;
    },
  };
  return line;
}
