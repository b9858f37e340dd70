import type { Page, Request } from "@playwright/test";
import { expect } from "./app";

const STEP_MS = 100;

/**
 * Stops the page's clock, so that a promised time can be checked on a busy machine: from now on it moves only in
 * `expectWithin`, and only while no request is on its way.
 */
export async function startStopwatch(page: Page) {
  const underway = new Set<Request>();
  page.on("request", (request) => underway.add(request));
  page.on("requestfinished", (request) => underway.delete(request));
  page.on("requestfailed", (request) => underway.delete(request));
  // The requests of a page that was left never end.
  page.on("framenavigated", () => underway.clear());
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 10_000);

  const quiet = () => expect.poll(() => underway.size, { intervals: [10], timeout: 30_000 }).toBe(0);
  await quiet();

  async function expectWithin(limitMs: number, hasHappened: () => boolean | Promise<boolean>): Promise<void> {
    for (let passed = 0; !(await hasHappened()); passed += STEP_MS) {
      expect(passed, "time on the page's clock").toBeLessThan(limitMs);
      await page.clock.runFor(STEP_MS);
      await quiet();
    }
  }

  /** The page lives through so much time of its own, and all that it asks for meanwhile comes, whatever the machine needs. */
  async function pass(ms: number): Promise<void> {
    for (let passed = 0; passed < ms; passed += STEP_MS) {
      await page.clock.runFor(STEP_MS);
      await quiet();
    }
  }

  return { expectWithin, pass };
}
