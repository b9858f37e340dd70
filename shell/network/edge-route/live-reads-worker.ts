// Takes in, on a thread of its own, what the page reads again every few seconds. A plain answer is handed over whole; of
// anything else (no network, a redirect, a file) it only says that the page has to ask by itself.
import type { LiveAnswer, LiveQuestion } from "./live-reads";

declare const self: {
  addEventListener(type: "message", listener: (event: MessageEvent<LiveQuestion>) => void): void;
  postMessage(answer: LiveAnswer, transfer?: Transferable[]): void;
};

const underWay = new Map<number, AbortController>();

async function read(url: string, signal: AbortSignal) {
  const response = await fetch(url, { cache: "no-store", signal });
  const { status, statusText, headers, redirected } = response;
  if (redirected || !/json/i.test(headers.get("Content-Type") ?? "")) throw new Error("not a plain answer");
  return { status, statusText, headers: [...headers], bytes: await response.arrayBuffer() };
}

self.addEventListener("message", async ({ data: { id, url } }) => {
  if (!url) return underWay.get(id)?.abort();
  const controller = new AbortController();
  underWay.set(id, controller);
  try {
    const reply = await read(url, controller.signal);
    self.postMessage({ id, reply }, [reply.bytes]);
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
