/*
 * Drives the mounted duels page in browser tests through its selectors and dialogs. mountArena
 * opens the screen against a server fixture and returns both sides, so a test can act on the page
 * and then ask the server what it stored. press and enter wait until their control exists, whereas
 * the plain lookups read the document as it stands. fillPair has to come before launch, which just
 * presses the create button and accepts the review.
 */
import { expect } from "vitest";
import { page, userEvent } from "vitest/browser";
import { openArena } from "../../server/arena/arena.fixture";
import { type MountOptions, mountScreen } from "../../tests/support/mount-screen";

export const PATIENTLY = { timeout: 20_000 };
export const CREATE = { method: "POST", path: "/api/work-day/duels" };

/**
 * Throws with the selector in the message, so a missing element does not surface later as a null
 * error.
 */
export function find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
  const found = document.querySelector<Found>(selector);
  if (!found) throw new Error(`Nothing fits ${selector}`);
  return found;
}

export const has = (selector: string) => document.querySelector(selector) !== null;
/**
 * A missing element reads as an empty string, and runs of whitespace shrink to one space, so
 * expectations do not depend on how the markup is laid out.
 */
export const textOf = (selector: string) =>
  (document.querySelector(selector)?.textContent ?? "").replace(/\s+/g, " ").trim();
export const valueIn = (selector: string) => document.querySelector<HTMLInputElement>(selector)?.value;
export const cardOf = (id: string) => `[data-duel-card-id="${id}"]`;

/** Waits for the control, since most appear with a read. */
export async function press(selector: string): Promise<void> {
  await expect.poll(() => has(selector), PATIENTLY).toBe(true);
  find(selector).click();
}

/**
 * Assigning a value from code fires no events, so they are dispatched by hand, and bubble to reach
 * listeners on ancestors.
 */
export async function enter(selector: string, value: string, events = ["input", "change"]): Promise<void> {
  await expect.poll(() => has(selector), PATIENTLY).toBe(true);
  const field = find<HTMLInputElement>(selector);
  field.value = value;
  for (const type of events) field.dispatchEvent(new Event(type, { bubbles: true }));
}

/** Presses a button of the open dialog. */
export function answer(name: string): Promise<void> {
  return page.getByRole("dialog").getByRole("button", { name, exact: true }).click();
}

export async function answerPrompt(text: string): Promise<void> {
  await userEvent.fill(page.getByRole("dialog").getByRole("textbox"), text);
  find("dialog[open] .btn-main").click();
}

export async function fillPair(first: string, second: string): Promise<void> {
  await press("[data-duels-new]");
  await enter("[data-duel-first]", first);
  await enter("[data-duel-second]", second);
  await press('[data-duel-window-mode="day"]');
}

export async function launch(): Promise<void> {
  await press("[data-duel-create]");
  await answer("Запустить и зарезервировать ставки");
}

/** `far` is the server's side: what colleagues do meanwhile, and what has really been stored. */
export async function mountArena(login = "manager", far = openArena(), options: MountOptions = {}) {
  const mounted = await mountScreen("duels", login, { server: far.server, ...options });
  // The list is searched for an equal entry, so the whole text of the toast is needed, not a part
  // of it.
  const hears = (message: string) => expect.poll(() => mounted.toasts, PATIENTLY).toContain(message);
  const duelsOf = async (employeeId: string) =>
    (await far.network()).photo.filter(({ participants }) =>
      participants.some((side) => side.employeeId === employeeId),
    );
  return { ...mounted, far, hears, duelsOf, switches: far.server.switches };
}
