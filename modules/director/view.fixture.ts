/*
 * Drives a mounted director screen from a test: a view is opened by pressing its button, and later
 * clicks and text reads look their element up in the live document by selector. No element is kept
 * between calls, so a repaint cannot leave a helper holding an old node.
 */
import { expect } from "vitest";
import { type MountOptions, mountScreen } from "../../tests/support/mount-screen";
import type { DirectorView } from "./reads/data";

export const element = (selector: string) => document.querySelector<HTMLElement>(selector);

export function textOf(selector: string): string {
  return element(selector)?.textContent?.replace(/\s+/g, " ").trim() ?? "";
}

/** Waits until the control is there and may be used. */
export async function press(selector: string): Promise<void> {
  // An absent element gives undefined, which is not true, so polling goes on until it appears.
  await expect.poll(() => element(selector)?.checkVisibility() && !element(selector)?.matches(":disabled")).toBe(true);
  element(selector)?.click();
}

export const agree = () => press("#confirmOkBtn");

export async function openView(view: DirectorView, login: string, options?: MountOptions) {
  const mounted = await mountScreen("dir", login, options);
  await press(`[data-ddbt-view="${view}"]`);
  // Toasts are read when the function is called, so it sees those that came after opening.
  // No-break spaces turn plain, to compare with ordinary text.
  return { ...mounted, lastToast: () => mounted.toasts.at(-1)?.replace(/\s/g, " ") };
}
