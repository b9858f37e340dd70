import { TEST_NOW } from "../../server/in-process";
import type { Timer } from "./context";

/** A turn of the event loop that no timer throttling slows down. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve(port1.close());
    port2.postMessage(null);
  });
}

export type TestClock = ReturnType<typeof createTestClock>;

/** Time that moves only when a test says so, and never while the server or a body is still at work. */
export function createTestClock() {
  let now = TEST_NOW;
  const timers = new Map<Timer, { at: number; callback: () => void }>();
  const working = new Set<Promise<unknown>>();

  function setTimer(callback: () => void, ms: number): Timer {
    // A real handle that never fires: only its identity is used.
    const timer = setTimeout(() => undefined);
    clearTimeout(timer);
    timers.set(timer, { at: now + ms, callback });
    return timer;
  }

  /** Real work, which takes no time on this clock. */
  function atOnce<Result>(work: Promise<Result>): Promise<Result> {
    const done = work.catch(() => undefined).finally(() => working.delete(done));
    working.add(done);
    return work;
  }

  async function settle(): Promise<void> {
    do {
      await Promise.all(working);
      await nextTask();
    } while (working.size > 0);
  }

  async function pass(ms = 0): Promise<void> {
    const end = now + ms;
    for (;;) {
      await settle();
      const [due] = [...timers].filter(([, { at }]) => at <= end).sort(([, a], [, b]) => a.at - b.at);
      if (!due) break;
      timers.delete(due[0]);
      now = due[1].at;
      due[1].callback();
    }
    now = end;
  }

  /** Lets time pass until the promise has its answer. */
  async function until<Result>(promise: Promise<Result>, limitMs = 60_000): Promise<Result> {
    let isPending = true;
    promise.catch(() => undefined).finally(() => (isPending = false));
    await pass();
    for (let waited = 0; isPending && waited < limitMs; waited += 100) await pass(100);
    if (isPending) throw new Error(`no answer within ${limitMs} ms`);
    return promise;
  }

  return {
    now: () => now,
    setTimer,
    clearTimer: (timer: Timer | undefined) => void (timer !== undefined && timers.delete(timer)),
    sleep: (ms: number) => new Promise<void>((resolve) => setTimer(resolve, ms)),
    atOnce,
    pass,
    until,
  };
}
