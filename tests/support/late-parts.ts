// What follows the first frame. A person's press is kept until its part has come; a test that moves the clock, takes the
// network away or judges a keystroke at once has to wait for it.
import type { Page } from "@playwright/test";
import { startStopwatch } from "./stopwatch";

/** Movable buttons, pasting and motion have come; the shell's timers were set just before. */
export async function untilLatePage(page: Page): Promise<void> {
  await page.waitForFunction(() => document.querySelector(".tarkel-floating-button") !== null);
}

/** A part that starts by itself, such as "presence", has come. */
export async function untilServiceIsHere(page: Page, id: string): Promise<void> {
  await page.waitForFunction((name) => Boolean(globalThis.TarkelParcels?.[name]), id);
}

/** Past the services, timers and side reads that start behind the first screen, whatever time the machine needs for them. */
export async function untilSettled(page: Page): Promise<void> {
  await untilLatePage(page);
  const { pass } = await startStopwatch(page);
  await pass(2000);
  await page.clock.resume();
}
