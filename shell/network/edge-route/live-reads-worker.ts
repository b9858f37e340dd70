// Takes in, on a thread of its own, what the page reads again every few seconds. A plain answer is handed over whole, unless
// the page holds one that says the same; of anything else (no network, a redirect, a file) it only says that the page has to
// ask by itself.
import { withoutSyncTime } from "../../../lib/net/live-signature";
import { REPLIES_KEPT } from "../../../lib/net/reply-text";
import type { LiveAnswer, LiveQuestion } from "./live-reads";

declare const self: {
  addEventListener(type: "message", listener: (event: MessageEvent<LiveQuestion>) => void): void;
  postMessage(answer: LiveAnswer, transfer?: Transferable[]): void;
};

const underWay = new Map<number, AbortController>();

/** By address, what the answer said that was handed over last. */
const handedOver = new Map<string, { id: number; said: string }>();

async function read(url: string, signal: AbortSignal) {
  const response = await fetch(url, { cache: "no-store", signal });
  const { status, statusText, headers, redirected } = response;
  if (redirected || !/json/i.test(headers.get("Content-Type") ?? "")) throw new Error("not a plain answer");
  return { status, statusText, headers: [...headers], bytes: await response.arrayBuffer() };
}

/** Answers whether the page holds an answer that says just this. */
function isHeld({ id, held }: LiveQuestion, url: string, said: string): boolean {
  const last = handedOver.get(url);
  const repeats = last !== undefined && last.id === held && last.said === said;
  handedOver.delete(url);
  handedOver.set(url, repeats ? last : { id, said });
  const [oldest = ""] = handedOver.keys();
  if (handedOver.size > REPLIES_KEPT) handedOver.delete(oldest);
  return repeats;
}

self.addEventListener("message", async ({ data }) => {
  const { id, url } = data;
  if (!url) return underWay.get(id)?.abort();
  const controller = new AbortController();
  underWay.set(id, controller);
  try {
    const reply = await read(url, controller.signal);
    const said = `${reply.status} ${withoutSyncTime(new TextDecoder().decode(reply.bytes))}`;
    if (isHeld(data, url, said)) self.postMessage({ id, isHeld: true });
    else self.postMessage({ id, reply }, [reply.bytes]);
  } catch {
    self.postMessage({ id });
  } finally {
    // What was not wanted, such as a proxy's long page, stops travelling.
    controller.abort();
    underWay.delete(id);
  }
});

// From now on the page asks here.
self.postMessage({ id: 0 });
