// The live refresh reads the same addresses every few seconds. A page pays for each part of a reply as it arrives, also
// in the middle of a key, so a worker (`live-reads-worker.ts`) takes these in and hands them over whole.
import { isBooting } from "../../../lib/dom/first-frame";
import { versioned } from "../../../lib/net/module-files";
import { replyOf } from "../../../lib/net/reply-text";
import { describeRequest } from "../../../lib/net/request";

/** Without an address: nobody waits for that reply any more. */
export interface LiveQuestion {
  id: number;
  url?: string;
}

/** Without a reply: the page has to ask by itself. */
export interface LiveAnswer {
  id: number;
  reply?: { status: number; statusText: string; headers: [string, string][]; bytes: ArrayBuffer };
}

const REPEATED_WITHIN_MS = 10_000;
const KNOWN_ADDRESSES = 20;

function whenIdle(work: () => void): void {
  if (typeof requestIdleCallback === "function") requestIdleCallback(work);
  else setTimeout(work);
}

export function createLiveReads(platformFetch: typeof fetch): typeof fetch {
  const answeredAt = new Map<string, number>();
  const waiting = new Map<number, (answer: LiveAnswer) => void>();
  let worker: Worker | undefined;
  let isStarting = false;
  let lastId = 0;

  /** In a quiet moment, and the page goes on asking by itself until the worker has said that it is there. */
  function startWorker(): void {
    if (isStarting) return;
    isStarting = true;
    whenIdle(() => {
      const started = new Worker(versioned("/live-reads.js"));
      started.addEventListener("message", ({ data }: MessageEvent<LiveAnswer>) => {
        worker = started;
        waiting.get(data.id)?.(data);
      });
      // Its script did not come, or the server allows no workers: there will be none.
      started.addEventListener("error", dismissWorker);
    });
  }

  function dismissWorker(): void {
    worker?.terminate();
    worker = undefined;
    for (const [id, settle] of waiting) settle({ id });
  }

  async function readInWorker(url: string, signal: AbortSignal | undefined): Promise<Response | undefined> {
    signal?.throwIfAborted();
    if (!worker) startWorker();
    if (!worker) return undefined;
    const asked = worker;
    const id = ++lastId;
    try {
      const { reply } = await new Promise<LiveAnswer>((resolve, reject) => {
        waiting.set(id, resolve);
        signal?.addEventListener("abort", () => {
          reject(signal.reason);
          // Perhaps the phone has ended the worker, which nobody would be told of.
          if (signal.reason?.name === "TimeoutError" && waiting.has(id)) {
            dismissWorker();
            isStarting = false;
          } else asked.postMessage({ id } satisfies LiveQuestion);
        });
        asked.postMessage({ id, url } satisfies LiveQuestion);
      });
      return reply && replyOf(reply.bytes, reply);
    } finally {
      waiting.delete(id);
    }
  }

  /** Answers the address of a read like the live refresh's, which says nothing but this to the server. */
  function plainAddress(input: RequestInfo | URL, init: RequestInit | undefined): string | undefined {
    const isPlain = init?.cache === "no-store" && Object.keys(init).every((name) => /^(cache|signal)$/.test(name));
    return isPlain && !(input instanceof Request) ? describeRequest(input).ownUrl?.href : undefined;
  }

  function isRepeated(address: string): boolean {
    return performance.now() - (answeredAt.get(address) ?? Number.NEGATIVE_INFINITY) < REPEATED_WITHIN_MS;
  }

  /** With a service worker in charge, the script is on the device. */
  const canWork = () => !isBooting() && Boolean(navigator.serviceWorker?.controller);

  return async (input, init) => {
    const address = plainAddress(input, init);
    if (!address) return platformFetch(input, init);
    const isForWorker = isRepeated(address) && canWork();
    // After a read that fails, the page itself asks next.
    answeredAt.delete(address);
    const reply = isForWorker ? await readInWorker(address, init?.signal ?? undefined) : undefined;
    const response = reply ?? (await platformFetch(input, init));
    // A file that is opened twice would travel twice more: the worker hands over nothing but data.
    const isData = /json/i.test(response.headers.get("Content-Type") ?? "");
    if (response.ok && isData) answeredAt.set(address, performance.now());
    const [oldest = ""] = answeredAt.keys();
    if (answeredAt.size > KNOWN_ADDRESSES) answeredAt.delete(oldest);
    return response;
  };
}
