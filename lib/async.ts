/** A timer keeps 32 bits of its delay: for a moment long past it would run for days. */
export function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, Math.max(0, ms)));
}

/** The promise's outcome, or nothing once the time is up. The work behind it goes on. */
export function waitAtMost<Value>(promise: PromiseLike<Value> | Value, ms: number): Promise<Value | undefined> {
  let timer: ReturnType<typeof setTimeout>;
  const timeUp = new Promise<undefined>((resolve) => {
    timer = setTimeout(() => resolve(undefined), ms);
  });
  return Promise.race([promise, timeUp]).finally(() => clearTimeout(timer));
}

/** Starts work that nobody waits for. Whether it throws or rejects, only the console hears of it. */
export function warnOnFailure(message: string, work: () => unknown): void {
  (async () => work())().catch((error) => console.warn(message, error));
}

const REST_PER_WORK = 4;
const LONGEST_REST_MS = 5000;
/** A run that hangs is given up after this time, or there would never be another. */
const LONGEST_RUN_MS = 30_000;

/**
 * For work that many events ask for, such as reading the whole outbox after each of its changes. The first call starts it at
 * once. All calls during a run, or during the rest after it, make one more run. A slow run is followed by a long rest, so the
 * work never holds up whatever causes the events.
 */
export function paced(message: string, work: () => unknown): () => void {
  let isBusy = false;
  let isAskedAgain = false;

  async function run(): Promise<void> {
    isBusy = true;
    do {
      isAskedAgain = false;
      const start = performance.now();
      try {
        await waitAtMost(work(), LONGEST_RUN_MS);
      } catch (error) {
        console.warn(message, error);
      }
      await sleep(Math.min((performance.now() - start) * REST_PER_WORK, LONGEST_REST_MS));
    } while (isAskedAgain);
    isBusy = false;
  }

  return () => {
    isAskedAgain = true;
    if (!isBusy) void run();
  };
}

/** An `end` that lies further ahead than the longest pause was set while the device's clock was wrong. It counts as over. */
export function isPauseOver(end: number, longestMs: number): boolean {
  const left = end - Date.now();
  return !(left > 0 && left <= longestMs);
}

/** 2, 4 and then every 8 s. */
export function retryPauseMs(attempt: number): number {
  return 1000 * 2 ** Math.min(attempt, 3);
}
