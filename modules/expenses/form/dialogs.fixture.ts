/*
 * Drives the expense dialogs the way a person would, for tests in a browser: it fills fields,
 * drops files, submits and answers questions. mountDialogs has to come first, since the other
 * helpers look up elements in the mounted document, and find throws when there is none. What has
 * reached the book is read straight from the server's own array.
 */
import { expect } from "vitest";
import { globals } from "../../../lib/globals";
import { expensesOf } from "../../../server/expenses/records";
import { cityByCode } from "../../../server/ground/rights";
import { mountScreen } from "../../../tests/support/mount-screen";

export const CREATE = { method: "POST", path: "/api/expenses" };
export const UPLOAD = { method: "POST", path: /\/files$/ };

export const pdf = (name: string) => new File([`%PDF-1.4 ${name}`], name, { type: "application/pdf" });
export const pdfs = (count: number) => Array.from({ length: count }, (_, place) => pdf(`${place + 1}.pdf`));

export function find<Found extends HTMLElement = HTMLInputElement>(selector: string): Found {
  const found = document.querySelector<Found>(selector);
  if (!found) throw new Error(`Nothing matches ${selector}`);
  return found;
}

export const isOpen = (id = "expenseDialog") => find<HTMLDialogElement>(`#${id}`).open;
export const field = (name: string) => find(`#expenseForm [name=${name}]`);

/**
 * The field is looked up again for each event, so one that is redrawn on input still gets its
 * change.
 */
export function type(values: Record<string, string>): void {
  for (const [name, value] of Object.entries(values)) {
    field(name).value = value;
    for (const event of ["input", "change"]) field(name).dispatchEvent(new Event(event, { bubbles: true }));
  }
}

export function drop(files: readonly File[], dialogId = "expenseDialog"): void {
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  find(`#${dialogId}`).dispatchEvent(new DragEvent("drop", { bubbles: true, cancelable: true, dataTransfer }));
}

export const press = () => find("#expenseForm [type=submit]").click();

/**
 * Waits until the flag is exactly false. A save that stops at a question needs press and answer
 * instead.
 */
export async function save(): Promise<void> {
  press();
  await expect.poll(() => globals.expenseFormIsSaving?.()).toBe(false);
}

export async function answer(question: string, button = "#confirmOkBtn"): Promise<void> {
  // While the dialog is closed this yields false, which contains no text, so the poll goes on.
  await expect.poll(() => isOpen("confirmDialog") && find("#confirmDialog").textContent).toContain(question);
  find(button).click();
}

export async function mountDialogs(login = "manager") {
  const mounted = await mountScreen("expenses.dialogs", login);
  const city = cityByCode(mounted.server.world, "severogorsk");
  const book = expensesOf(city);
  // Taken before anything is typed: added() slices from here, so a corrected seed expense never
  // shows up in it.
  const seeded = book.length;
  const rejected = book.findLast(({ approval, kind }) => approval === "rejected" && kind === "expense");
  if (!rejected) throw new Error("The seed has no rejected expense");
  return {
    ...mounted,
    city,
    rejected,
    switches: mounted.server.switches,
    /** The expenses made since the mount. */
    added: () => book.slice(seeded).map((expense) => ({ ...expense, files: expense.files.map(({ name }) => name) })),
  };
}
