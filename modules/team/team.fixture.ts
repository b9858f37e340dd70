/*
 * Drives a mounted screen by CSS selector and looks people up over the server's API. An element
 * that is missing gives null or undefined, or makes the step a no-op, so its absence shows in a
 * later expectation.
 */
import { expect } from "vitest";
import type { RosterEmployee } from "../../contracts/team";
import type { InProcessServer } from "../../server/in-process";

export const at = (selector: string) => document.querySelector<HTMLElement>(selector);
export const textOf = (selector: string) => at(selector)?.textContent?.replace(/\s+/g, " ").trim();
export const click = (selector: string) => at(selector)?.click();

export function type(form: string, values: Record<string, string>): void {
  // Sets the value directly and fires no input event; a missing field's value lands on a throwaway
  // object.
  for (const [name, value] of Object.entries(values)) Object.assign(at(`${form} [name=${name}]`) ?? {}, { value });
}

export async function agreeTo(question: string): Promise<void> {
  // The click must wait until the dialog is open with the expected question.
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain(question);
  click("#confirmOkBtn");
}

export async function cardsNamed(
  server: InProcessServer,
  name: string,
  city = "severogorsk",
): Promise<RosterEmployee[]> {
  const { body } = await server.api("owner").get<{ employees: RosterEmployee[] }>(`/api/employees?city=${city}`);
  return body.employees.filter(({ full_name }) => full_name === name);
}
