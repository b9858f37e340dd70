/*
 * Drives createLiveReads with a faked Worker and platform fetch, so that the replies and the call
 * counts show who served a read, the page or the worker. The first JSON read of an address goes to
 * the page and only a repeat may reach the worker, so the worker tests read an address beforehand.
 * A mute worker is set before each test; startAnswering replaces it with one that answers.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { noteWrite } from "../../../lib/net/own-writes";
import { readUnlessUnchanged } from "../../../lib/net/unchanged-replies";
import { createLiveReads, type LiveAnswer, type LiveQuestion } from "./live-reads";

type Reply = NonNullable<LiveAnswer["reply"]>;

const FRESH: RequestInit = { cache: "no-store" };

/** As one that the phone has ended since its start: it takes every question and never answers. */
const silentWorker = {
  // Reports as present the moment a listener is attached, so the very read that builds the worker
  // can already put its question to it.
  addEventListener: (type: string, listener: (event: { data: { id: number } }) => void) =>
    type === "message" && listener({ data: { id: 0 } }),
  postMessage: vi.fn(),
  terminate: vi.fn(),
};

beforeEach(() => {
  // canWork needs a controlling service worker; without one the page would serve every read.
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

// Only JSON is noted in answeredAt, so the second and third opening do not count as repeats: three
// page requests, and no Worker is built.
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
  // The name TimeoutError matters: it dismisses the worker and settles the two other questions
  // without a reply, so the page asks. Another reason would call off this question alone.
  late.abort(new DOMException("late", "TimeoutError"));
  await failure;
  expect(await Promise.all(others.map(async (reply) => (await reply).json()))).toEqual(addresses.slice(1));
  expect(silentWorker.terminate).toHaveBeenCalledOnce();
});

/** Answers as the real one does, and tells what it was asked. */
function startAnswering(says: () => string, answeredAs: () => Partial<Reply> = () => ({})): LiveQuestion[] {
  let handedOver = "";
  const answer = ({ id, held }: LiveQuestion): LiveAnswer => {
    const text = says();
    // The real worker also compares the id in held; with one address per test the text is enough.
    const isHeld = held !== undefined && handedOver === text;
    handedOver = text;
    const headers: [string, string][] = [["Content-Type", "application/json"]];
    const bytes = new TextEncoder().encode(text).buffer;
    return isHeld ? { id, isHeld } : { id, reply: { status: 200, statusText: "", headers, bytes, ...answeredAs() } };
  };
  const questions: LiveQuestion[] = [];
  const started = new EventTarget();
  const hear = (data: object) => started.dispatchEvent(new MessageEvent("message", { data }));
  const postMessage = (question: LiveQuestion) => {
    questions.push(question);
    queueMicrotask(() => hear(answer(question)));
  };
  vi.stubGlobal("Worker", function start() {
    // Put off until startWorker has attached its listener, which would miss an earlier event. The
    // read that builds the worker thus still finds none, and the page answers it.
    queueMicrotask(() => hear({ id: 0 }));
    return Object.assign(started, { postMessage });
  });
  return questions;
}

it("a repeated reply is the very one of last time, and a new one is asked for once, but anew after a write", async () => {
  const shifts = "/api/shifts";
  let text = "";
  const questions = startAnswering(() => text);
  const read = createLiveReads(async () => Response.json("from the page"));
  const replyNow = (way = read) => readUnlessUnchanged(way, shifts, FRESH);
  // The page serves the first two rounds, as the worker only starts during the second. The third
  // reply is the worker's, and only such a reply has an id to compare by.
  for (text of ["1", "2", "3"]) await replyNow();
  const third = await replyNow();
  expect([await replyNow(), await third.clone().text()]).toEqual([third, "3"]);

  questions.length = 0;
  // The comparison itself brings "4", and the read that follows takes it from arrived: one
  // question, not two.
  text = "4";
  const fourth = await replyNow();
  expect([await fourth.clone().text(), questions.length]).toEqual(["4", 1]);

  // With offline access on again, copies are kept anew, and only the chain keeps them.
  vi.stubGlobal("TarkelOfflineAccess", { generation: () => 1 });
  expect(await replyNow()).not.toBe(fourth);

  text = "5";
  // Its sender has given up meanwhile.
  await expect(replyNow(() => Promise.reject(new Error("left")))).rejects.toThrow("left");
  // isLikeNew wants an answer asked for after the last write, so a "5" left in arrived no longer
  // serves and the worker is asked again.
  noteWrite("/api/shifts/1");
  text = "6";
  expect(await (await read(shifts, FRESH)).text()).toBe("6");
});

// Each row strikes while the worker answers the comparison and breaks one condition of isLikeNew:
// an hour exceeds the 15 seconds allowed, the access differs, or 401 is at least 400.
it.each([
  ["a phone that has slept over it", () => vi.setSystemTime(Date.now() + 3_600_000)],
  ["other rights", () => vi.stubGlobal("TarkelOfflineAccess", { generation: () => 1 })],
  ["a refusal, which may be meant for the sign-in of before,", () => ({ status: 401 })],
])("after %s the request chain asks by itself for what has come to be compared", async (_name, befall) => {
  // Only Date jumps. performance.now runs on, so the address still counts as lately answered.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  let text = "1";
  let meanwhile: () => unknown = () => undefined;
  const questions = startAnswering(
    () => text,
    () => Object(meanwhile()),
  );
  const read = createLiveReads(async () => Response.json("from the page"));
  const replyNow = () => readUnlessUnchanged(read, "/api/leads", FRESH);
  for (const _time of [1, 2, 3]) await replyNow();
  questions.length = 0;
  text = "2";
  meanwhile = befall;
  await replyNow();
  expect(questions.map(({ held }) => held !== undefined)).toEqual([true, false]);
});
