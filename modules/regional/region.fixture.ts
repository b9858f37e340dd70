/*
 * Helpers for tests that drive the mounted region: `openView` mounts it, presses a tab and waits
 * until the `ready` element has text. Lookups stay under `#regionalRoot`. `find` throws when
 * nothing matches, while `textOf` gives an empty string, so a poll can wait on it.
 */
import { expect } from "vitest";
import type { InProcessServer } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";

export function find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
  const found = document.querySelector<Found>(`#regionalRoot ${selector}`);
  if (!found) throw new Error(`Nothing in the region is ${selector}`);
  return found;
}

export function textOf(selector: string): string {
  return (document.querySelector(`#regionalRoot ${selector}`)?.textContent ?? "").replace(/\s+/g, " ").trim();
}

export async function openView(login: string, view: string, ready: string, server?: InProcessServer) {
  const screen = await mountScreen("regional", login, { server });
  // A whole minute lies ahead, so only the test itself moves the observation.
  screen.server.switches.setClock("2026-07-16T18:43:00+03:00");
  find(`[data-reg-view=${view}]`).click();
  await expect.poll(() => textOf(ready)).not.toBe("");
  return screen;
}
