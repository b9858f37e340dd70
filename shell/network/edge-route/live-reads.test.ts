import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createLiveReads } from "./live-reads";

const FRESH: RequestInit = { cache: "no-store" };

/** As one that the phone has ended since its start: it takes every question and never answers. */
const silentWorker = {
  addEventListener: (type: string, listener: (event: { data: { id: number } }) => void) =>
    type === "message" && listener({ data: { id: 0 } }),
  postMessage: vi.fn(),
  terminate: vi.fn(),
};

beforeEach(() => {
  vi.spyOn(navigator.serviceWorker, "controller", "get").mockReturnValue({} as ServiceWorker);
  vi.stubGlobal("requestIdleCallback", (work: () => void) => work());
  vi.stubGlobal(
    "Worker",
    vi.fn(function start() {
      return silentWorker;
    }),
  );
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it("a file that is opened again and again is asked for once each time", async () => {
  const platform = vi.fn<typeof fetch>(async () => new Response("jpeg", { headers: { "Content-Type": "image/jpeg" } }));
  const read = createLiveReads(platform);
  for (const _opening of [1, 2, 3]) expect(await (await read("/api/posts/1/photo?i=0", FRESH)).text()).toBe("jpeg");
  expect([platform.mock.calls.length, vi.mocked(Worker).mock.calls.length]).toEqual([3, 0]);
});

it("when a read in the worker times out, the page itself asks for what else waits there", async () => {
  const platform = vi.fn<typeof fetch>(async (input) => Response.json(String(input)));
  const read = createLiveReads(platform);
  const addresses = ["/api/live-cursor", "/api/checks", "/api/work-day"];
  for (const address of addresses) await read(address, FRESH);
  const late = new AbortController();
  const [cursor, ...others] = addresses.map((address, index) =>
    read(address, index ? FRESH : { ...FRESH, signal: late.signal }),
  );
  expect([platform.mock.calls.length, silentWorker.postMessage.mock.calls.length]).toEqual([3, 3]);
  const failure = expect(cursor).rejects.toThrow("late");
  late.abort(new DOMException("late", "TimeoutError"));
  await failure;
  expect(await Promise.all(others.map(async (reply) => (await reply).json()))).toEqual(addresses.slice(1));
  expect(silentWorker.terminate).toHaveBeenCalledOnce();
});
