// The open editor as a person handles it, and the server's side of the same plan.
import { expect } from "vitest";
import { userEvent } from "vitest/browser";
import { globals } from "../../lib/globals";
import { PLAN_PATH, planAt } from "../../server/day-plan/plan.fixture";
import type { InProcessServer } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";

/**
 * Mounts the day plan screen for a test, drives its dialog through real browser events and reads
 * the same plan as a second login. `openEditor` builds on `mountEditor` and also opens the plan;
 * the helpers above them look only inside the dialog. Both logins share one in-process server, so
 * a test can compare what the screen says with what was saved.
 */
export const TOMORROW = "2026-07-17";
export const COMMANDS = { method: "POST", path: PLAN_PATH };
export const SAVED = "Изменения сохранены";
export const QUEUED = "Изменение в очереди · ожидает подтверждения сервера";

export function find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
  const found = document.querySelector<Found>(`#dayPlanDialog ${selector}`);
  // Fails at once instead of waiting, so an element that appears late has to be awaited first, for
  // instance with `shows`.
  if (!found) throw new Error(`Nothing in the editor is ${selector}`);
  return found;
}

export function textOf(selector = ""): string {
  // A missing element doesn't throw here, unlike in `find`, so that `shows` can poll until it
  // turns up. Runs of whitespace become one space, which lets expected texts ignore the markup's
  // line breaks.
  return (document.querySelector(`#dayPlanDialog ${selector}`)?.textContent ?? "").replace(/\s+/g, " ").trim();
}

export const isOpen = () => find<HTMLDialogElement>("").open;
export const press = (mark: string) => userEvent.click(find(`[data-dp-${mark}]`));
export const shows = (selector: string, text: string) => expect.poll(() => textOf(selector)).toContain(text);
export const saysStatus = (text: string) => shows("[data-dp-status]", text);
export const waitingEntries = async () => (await globalThis.TarkelPWA?.queuedEntries()) ?? [];

export function fieldOf(rowId: string, name: string): HTMLInputElement {
  return find(`[data-dp-row="${rowId}"] [name=${name}]`);
}

export async function typeAndLeave(field: HTMLInputElement, text: string): Promise<void> {
  await userEvent.fill(field, text);
  // Leaving the field matters as much as filling it: that is when the editor sends what was typed.
  field.blur();
}

export async function mountEditor(login = "manager", server?: InProcessServer, date = TOMORROW) {
  const page = await mountScreen("day-plan", login, { server });
  const colleague = planAt({ login: "admin", date }, page.server);
  const { roster } = await colleague.read();
  // Taken from the roster as read at mounting, so these ids and names don't follow later changes
  // to the plan.
  const rowAt = (place: number) => ({ id: roster[place]?.id ?? "", name: roster[place]?.person.name ?? "" });
  return {
    ...page,
    colleague,
    first: rowAt(0),
    second: rowAt(1),
    third: rowAt(2),
    openPlan: (asked = date) => globals.openDayPlan({ city: "severogorsk", cityTitle: "Северогорск", date: asked }),
    savedRow: async ({ name }: { name: string }) => (await colleague.rowOf(name)).row,
    /** The editor's commands that reached the server, with their statuses. */
    sent: () =>
      page.server.switches
        .requests({ ...COMMANDS, login })
        .filter(({ body, status }) => status && body.command !== "prepare_workflow")
        .map(({ body, status }) => `${body.command} ${status}`),
  };
}

export async function openEditor(...args: Parameters<typeof mountEditor>) {
  const editor = await mountEditor(...args);
  // An editor that was refused or failed to load stops the test here, before any step that relies
  // on it.
  expect(await editor.openPlan()).toBe(true);
  return editor;
}
