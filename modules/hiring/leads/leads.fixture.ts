/*
 * Helpers that drive the leads page through its DOM and read the server's state for comparison.
 * The page is addressed by selectors alone, so the helpers hold no state between calls.
 */
import { expect } from "vitest";
import type { LeadsReply } from "../../../contracts/hiring";
import type { InProcessServer } from "../../../server/in-process";

export const at = (selector: string) => document.querySelector<HTMLInputElement>(selector);
export const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
export const textOf = (selector: string) => at(selector)?.textContent?.replace(/\s+/g, " ").trim();
export const click = (selector: string) => at(selector)?.click();

export function enter(selector: string, value: string): void {
  // A selector that finds nothing fails the test here, whereas click() passes over it silently.
  const field = Object.assign(at(selector) ?? expect.unreachable(selector), { value });
  // Both events are sent, so listeners to either one react.
  for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
}

export function type(values: Record<string, string>): void {
  for (const [name, value] of Object.entries(values)) enter(`#leadForm [name=${name}]`, value);
}

export async function agreeTo(question: string): Promise<void> {
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain(question);
  click("#confirmOkBtn");
}

export async function storedLeads(server: InProcessServer, city = "severogorsk") {
  return (await server.api("owner").get<LeadsReply>(`/api/leads?city=${city}`)).body.leads;
}

/** Through the row's details, which are unfolded first. */
export function act(id: string | undefined, action: string): void {
  // Matches only a folded row, so one that is already open is not folded again.
  click(`[data-lb-toggle="${id}"][aria-expanded=false]`);
  click(`[data-lead-id="${id}"][data-lead-action=${action}]`);
}
