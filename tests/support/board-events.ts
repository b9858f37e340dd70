// For the event handlers of a board whose screen is not built: its markup is written by hand in the test.
import { beforeEach } from "vitest";
import { state } from "../../shell/state";
import { find } from "./on-page";

/** What the handlers asked for, in order. */
export const calls: unknown[][] = [];
export const answers = new Map<string, (...args: unknown[]) => unknown>();

const FIRST_STATE = structuredClone(state);

document.body.innerHTML = `
  <div class="app-shell"><nav class="sidebar"><a class="nav-item" href="#team">Команда</a></nav><main></main></div>`;

beforeEach(() => {
  for (const name of Object.keys(state)) Reflect.deleteProperty(state, name);
  Object.assign(state, structuredClone(FIRST_STATE), { summaryCity: "primorsk" });
  calls.length = 0;
  answers.clear();
  localStorage.clear();
  history.replaceState(null, "", "#start");
});

export function show(screen: string, markup: string): void {
  find("main").innerHTML = `<section id="${screen}">${markup}</section>`;
}

/** Lets the handlers get past their awaits. */
export function settled(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}

export function click(selector: string, init: MouseEventInit = {}): Promise<void> {
  find(selector).dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, ...init }));
  return settled();
}

export function enter(selector: string, value: string, type = "change"): Promise<void> {
  const field = find<HTMLInputElement>(selector);
  field.value = value;
  field.dispatchEvent(new Event(type, { bubbles: true }));
  return settled();
}

export function called(): unknown[] {
  return calls.map(([name]) => name);
}
