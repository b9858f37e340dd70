// A test presses faster than a person can read. A press that is not taken for that reason (`lib/dom/not-taken.ts`) is made again once
// the control no longer looks shut, as a person would. A test about such a press makes it by `page.mouse` or `page.touchscreen`.
import type { Locator, Page } from "@playwright/test";
import { sleep } from "../../lib/async";

const LOOKS_SHUT_MS = 400;

/** Runs in every page from its start. A busy machine looks only after the control has stopped looking shut. */
export function noteNotTaken(): void {
  const { animate } = Element.prototype;
  const note = (isTaken: boolean) => Reflect.set(globalThis, "pressNotTaken", !isTaken);
  addEventListener("pointerdown", () => note(true), true);
  Element.prototype.animate = function (frames, options) {
    const shown = animate.call(this, frames, options);
    if (shown.id === "not-taken") note(false);
    return shown;
  };
}

/** Answers once the control no longer looks shut. A press that has led to another page was taken. */
async function wasNotTaken(page: Page): Promise<boolean> {
  const isShut = await page.evaluate(() => Reflect.get(globalThis, "pressNotTaken") === true).catch(() => false);
  if (isShut) await sleep(LOOKS_SHUT_MS);
  return isShut;
}

let isPatient = false;

/** All locators share one prototype, which only a locator can tell. */
export function pressAgain(page: Page): void {
  if (isPatient) return;
  isPatient = true;
  const hand: Locator = Object.getPrototypeOf(page.locator("body"));
  for (const way of ["click", "tap"] as const) {
    const once = hand[way];
    hand[way] = async function press(this: Locator, options) {
      await once.call(this, options);
      if (await wasNotTaken(this.page())) await press.call(this, options);
    };
  }
}
