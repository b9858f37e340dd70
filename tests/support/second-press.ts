// A test presses faster than a person can read. A press that is not taken for that reason (`lib/dom/not-taken.ts`) is made again once
// the control no longer looks shut, as a person would. A test about such a press makes it by `pressOnce`.
import { type Locator, page } from "vitest/browser";
import { NOT_TAKEN } from "../../lib/dom/not-taken";

const hand: Locator = Object.getPrototypeOf(page.elementLocator(document.body));
const { click } = hand;

export function pressOnce(control: Element): Promise<void> {
  return click.call(page.elementLocator(control));
}

hand.click = async function press(this: Locator, options) {
  const before = document.getAnimations();
  await click.call(this, options);
  const shut = document.getAnimations().filter((each) => each.id === NOT_TAKEN && !before.includes(each));
  if (!shut.length) return;
  await Promise.allSettled(shut.map(({ finished }) => finished));
  await press.call(this, options);
};
