// A test presses faster than a person can read. A press that is not taken for that reason (`lib/dom/not-taken.ts`) is made again once
// the control no longer looks shut, as a person would. A test about such a press makes it by `page.mouse` or `page.touchscreen`.
import type { Locator, Page } from "@playwright/test";

/** Runs in every page from its start. A busy machine looks only after the control has stopped looking shut. */
export function noteNotTaken(): void {
  const { animate } = Element.prototype;
  addEventListener("pointerdown", () => Reflect.deleteProperty(globalThis, "pressNotTaken"), true);
  Element.prototype.animate = function (frames, options) {
    const shown = animate.call(this, frames, options);
    if (shown.id === "not-taken") Reflect.set(globalThis, "pressNotTaken", shown);
    return shown;
  };
}

/** Waits until the control no longer looks shut. Answers whether it did; a press that has led to another page was taken. */
function wasNotTaken(page: Page): Promise<boolean> {
  return page
    .evaluate(async () => {
      const shut: Animation | undefined = Reflect.get(globalThis, "pressNotTaken");
      await Promise.allSettled([shut?.finished]);
      return shut !== undefined;
    })
    .catch(() => false);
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
