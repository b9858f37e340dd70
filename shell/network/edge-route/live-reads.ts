// The live refresh reads the same addresses every few seconds. A page pays for each part of a reply as it arrives, also
// in the middle of a key, so a worker (`live-reads-worker.ts`) takes these in and hands them over whole.
import { isBooting } from "../../../lib/dom/first-frame";
import { versioned } from "../../../lib/net/module-files";
import { lastWriteAt } from "../../../lib/net/own-writes";
import { REPLIES_KEPT, replyOf } from "../../../lib/net/reply-text";
import { withinLimit } from "../../../lib/net/request";
import { askForRepeats, currentAccess, plainAddress } from "../../../lib/net/unchanged-replies";

/** Without an address: nobody waits for that reply any more. */
export interface LiveQuestion {
  id: number;
  url?: string;
  /** The answer that the page holds. One that says the same need not be handed over. */
  held?: number;
}

/** Without a reply, unless that is the one which the page holds: the page has to ask by itself. */
export interface LiveAnswer {
  id: number;
  isHeld?: true;
  reply?: { status: number; statusText: string; headers: [string, string][]; bytes: ArrayBuffer };
}

/** Longer than any live refresh waits: the cabinet's comes four times a minute. */
const REPEATED_WITHIN_MS = 20_000;
const ASK_LIMIT_MS = 15_000;
const TAKEN_WITHIN_MS = 1000;

interface Arrived {
  answer: LiveAnswer;
  at: number;
  askedAt: number;
  access: string;
}

/**
 * The request chain takes it for the answer to a request that leaves just now: it tells the time by it, and judges by it who may
 * read. So what a phone has slept over does not count, nor what was asked under other rights, nor a refusal.
 */
function isLikeNew({ answer, at, askedAt, access }: Arrived): boolean {
  const isPrompt = performance.now() - at < TAKEN_WITHIN_MS && Date.now() - askedAt <= ASK_LIMIT_MS;
  const isRefusal = answer.reply !== undefined && answer.reply.status >= 400;
  return isPrompt && !isRefusal && lastWriteAt() < askedAt && access === currentAccess();
}

function whenIdle(work: () => void): void {
  if (typeof requestIdleCallback === "function") requestIdleCallback(work);
  else setTimeout(work);
}

export function createLiveReads(platformFetch: typeof fetch): typeof fetch {
  const answeredAt = new Map<string, number>();
  const waiting = new Map<number, (answer: LiveAnswer) => void>();
  /** Of the replies that the worker has handed over, which answer each was. */
  const answers = new WeakMap<Response, number>();
  /** Asked for to compare it, and new: the read that follows at once takes it. */
  const arrived = new Map<string, Arrived>();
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

  async function askWorker(
    url: string,
    signal: AbortSignal | undefined,
    held?: number,
  ): Promise<LiveAnswer | undefined> {
    signal?.throwIfAborted();
    if (!worker) startWorker();
    if (!worker) return undefined;
    const asked = worker;
    const id = ++lastId;
    try {
      return await new Promise<LiveAnswer>((resolve, reject) => {
        waiting.set(id, resolve);
        signal?.addEventListener("abort", () => {
          reject(signal.reason);
          // Perhaps the phone has ended the worker, which nobody would be told of.
          if (signal.reason?.name === "TimeoutError" && waiting.has(id)) {
            dismissWorker();
            isStarting = false;
          } else asked.postMessage({ id } satisfies LiveQuestion);
        });
        asked.postMessage({ id, url, held } satisfies LiveQuestion);
      });
    } finally {
      waiting.delete(id);
    }
  }

  async function readInWorker(address: string, signal: AbortSignal | undefined): Promise<Response | undefined> {
    const found = arrived.get(address);
    arrived.delete(address);
    const answer = found && isLikeNew(found) ? found.answer : await askWorker(address, signal);
    if (!answer?.reply) return undefined;
    const response = replyOf(answer.reply.bytes, answer.reply);
    answers.set(response, answer.id);
    return response;
  }

  function isRepeated(address: string): boolean {
    return performance.now() - (answeredAt.get(address) ?? Number.NEGATIVE_INFINITY) < REPEATED_WITHIN_MS;
  }

  /** With a service worker in charge, the script is on the device. */
  const canWork = () => !isBooting() && Boolean(navigator.serviceWorker?.controller);

  async function repeats(address: string, held: number, signal: AbortSignal | undefined): Promise<boolean> {
    const [askedAt, access] = [Date.now(), currentAccess()];
    const ask = (limited: AbortSignal) => askWorker(address, limited, held);
    const answer = await withinLimit(ASK_LIMIT_MS, signal, ask).catch(() => undefined);
    if (answer?.isHeld) answeredAt.set(address, performance.now());
    else if (answer) arrived.set(address, { answer, at: performance.now(), askedAt, access });
    return answer?.isHeld === true;
  }

  askForRepeats((address, last, signal) => {
    const held = answers.get(last);
    return held && isRepeated(address) && canWork() ? repeats(address, held, signal) : undefined;
  });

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
    if (answeredAt.size > REPLIES_KEPT) answeredAt.delete(oldest);
    return response;
  };
}
