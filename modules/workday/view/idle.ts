/** The longest that a busy page puts off what stands beside the cards. */
const IDLE_WAIT_MS = 1000;

export function whenIdle(work: () => void): void {
  if (typeof requestIdleCallback === "function") requestIdleCallback(work, { timeout: IDLE_WAIT_MS });
  else setTimeout(work, IDLE_WAIT_MS);
}
