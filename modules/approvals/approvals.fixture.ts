// A world with a short queue that is known by heart, and what a person reads off the screen.
import { type Expense, expensesOf } from "../../server/expenses/records";
import { cityByCode } from "../../server/ground/rights";
import { startInProcess } from "../../server/in-process";
import { seededFile } from "../../server/seed/files";
import { expense } from "../../server/summary/summary.fixture";
import { mountScreen } from "../../tests/support/mount-screen";

/**
 * Matches the decision on any expense, since only the end of the path is fixed.
 */
export const DECISION = { method: "POST", path: /\/approval$/ };
export const QUEUE_READ = { method: "GET", path: "/api/expenses/pending-all" };

/** On the board they stand in this order. */
const WAITING: readonly [city: string, id: string, date: string, amount: number, more?: Partial<Expense>][] = [
  ["primorsk", "a", "2026-07-01", 1000],
  ["primorsk", "b", "2026-07-15", 2000, { kind: "ad" }],
  ["aksai", "c", "2026-07-05", 30_000, { files: [seededFile("pdf", 1, "Чек", "2026-07-05")] }],
  ["severogorsk", "d", "2026-07-14", 500],
];

/**
 * Builds the server's world first and mounts the screen after, so the first read already finds the
 * short queue. It returns what mountScreen gives, together with stored for comparing the screen
 * with the server's records.
 */
export async function mountQueue(login = "owner") {
  const server = startInProcess();
  const everyExpense = () => server.world.cities.flatMap((city) => expensesOf(city));
  // Whatever the seed left pending is approved before the four are added; otherwise seeded
  // expenses would mix into the queue, and in the other order the four would be approved too.
  for (const record of everyExpense()) if (record.approval === "pending") record.approval = "approved";
  for (const [city, id, date, amount, more] of WAITING) {
    // The extras are spread last, so they override the defaults of the row.
    expensesOf(cityByCode(server.world, city)).push(expense(date, amount, { id, approval: "pending", ...more }));
  }
  /** "a:pending b:approved …", as the server holds them. */
  const stored = () =>
    WAITING.map(([, id]) => `${id}:${everyExpense().find((record) => record.id === id)?.approval}`).join(" ");
  return { ...(await mountScreen("approvals", login, { server })), stored };
}

/**
 * A plain array, so that callers can map and filter it, taken as the page stands at the moment of
 * the call.
 */
export function findAll(selector: string): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(selector)];
}

/**
 * Throws with the selector in the message instead of returning null, so a test fails where the
 * element is missing. The type parameter is the caller's word and is not checked.
 */
export function find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
  const found = document.querySelector<Found>(selector);
  if (!found) throw new Error(`Nothing on the page is ${selector}`);
  return found;
}

/**
 * Folds line breaks and runs of spaces into one space, so the layout of the templates does not
 * matter to a comparison.
 */
export function textOf(selector: string): string {
  return find(selector).textContent.replace(/\s+/g, " ").trim();
}

/** The cards or rows that wait, without the greyed ones; the one under the cursor in brackets. */
export function shownIds(): string {
  // A card whose decision is under way carries approval-row-pending and is left out. With a and b
  // shown and the cursor on b, the result is "a [b]".
  const rows = findAll(".approvals-row:not(.approval-row-pending)");
  return rows.map((row) => (row.matches(".apvb-card-active") ? `[${row.dataset.id}]` : row.dataset.id)).join(" ");
}

/**
 * Bubbles from the body by default, so listeners on the document and window hear it too. It is
 * cancelable, so a handler's preventDefault takes effect.
 */
export function press(code: string, init: KeyboardEventInit = {}, target: Element = document.body): void {
  target.dispatchEvent(new KeyboardEvent("keydown", { code, bubbles: true, cancelable: true, ...init }));
}

/**
 * Sets the whole value at once and sends a single event, whose type has to be the one the field
 * listens for: "input" for a search, "change" for a date.
 */
export function enter(selector: string, value: string, type = "change"): void {
  const field = find<HTMLInputElement>(selector);
  field.value = value;
  field.dispatchEvent(new Event(type, { bubbles: true }));
}
