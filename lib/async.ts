export function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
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
