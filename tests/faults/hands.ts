// What a person does to the page, each time as soon as it lets them.
import { expect, vi } from "vitest";

export const PATIENTLY = { timeout: 20_000, interval: 5 };

export function at<Found extends HTMLElement = HTMLElement>(selector: string): Found | null {
  return document.querySelector<Found>(selector);
}

export const textOf = (selector: string) => at(selector)?.textContent?.replace(/\s+/g, " ").trim() ?? "";

/** Waits until the control is there, is seen and may be used. */
export function ready(selector: string): Promise<HTMLElement> {
  const usable = () => {
    const found = document.querySelectorAll<HTMLElement>(
      `${selector}:not(:disabled, [aria-busy=true], [aria-disabled=true])`,
    );
    return [...found].find((each) => each.checkVisibility());
  };
  return vi.waitUntil(usable, PATIENTLY).catch(() => {
    throw new Error(`Nothing that may be used is ${selector}`);
  });
}

export async function press(selector: string): Promise<void> {
  (await ready(selector)).click();
}

/** A tab of the settings, where whoever has many finds them in groups. */
export async function pressTab(selector: string): Promise<void> {
  const tab = await vi.waitUntil(() => {
    const found = at(`${selector}:not([hidden])`);
    if (found?.checkVisibility()) return found;
    if (found) at(`[data-settings-group=${found.dataset.group}]:not([aria-pressed=true])`)?.click();
    return undefined;
  }, PATIENTLY);
  tab.click();
}

/** With the change that a field announces when it is left. */
export async function type(selector: string, text: string): Promise<void> {
  const field = await ready(selector);
  field.focus();
  Object.assign(field, { value: text });
  for (const event of ["input", "change"]) field.dispatchEvent(new Event(event, { bubbles: true }));
}

export const agree = () => press("#confirmDialog[open] #confirmOkBtn");

/** Answers the question that asks for a reason. */
export async function explain(reason = "Ошиблись в сумме"): Promise<void> {
  await type("dialog[open] .danger-action-form textarea", reason);
  await press("dialog[open] .danger-action-form [type=submit]");
}

export async function shows(selector: string, text: string | RegExp): Promise<void> {
  await expect.poll(() => textOf(selector), PATIENTLY).toMatch(text);
}

export async function choose(selector: string, option: string): Promise<void> {
  const list = (await ready(selector)) as HTMLSelectElement;
  const { value } = await vi.waitUntil(
    () => [...list.options].find((each) => each.value === option || each.text === option),
    PATIENTLY,
  );
  await type(selector, value);
}

/** For a control whose handler comes with the page's late parts: pressed until it opens what it should. */
export async function pressUntil(selector: string, opened: string): Promise<void> {
  const isOpen = () => {
    if (!at(opened)) at(selector)?.click();
    return at(opened);
  };
  await vi.waitUntil(isOpen, { ...PATIENTLY, interval: 50 });
}

/** For a control that may lie in a folded part of the page. */
export async function tap(selector: string): Promise<void> {
  const control = await vi
    .waitUntil(() => at(selector), PATIENTLY)
    .catch(() => {
      throw new Error(`Nothing is ${selector}`);
    });
  control.click();
}
