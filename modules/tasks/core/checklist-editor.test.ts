/*
 * Runs the checklist editor inside a real form, with real key presses, and compares three things
 * after each stage: the fields on screen, what items() returns, and the array first handed to set.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { mountScreen } from "../../../tests/support/mount-screen";
import { createChecklistEditor } from "./checklist-editor";

test("Enter adds the next item without submitting, and the editor stops at its limit", async () => {
  const { host, toasts } = await mountScreen("tasks.badge", "manager");
  const form = document.body.appendChild(document.createElement("form"));
  host.signal.addEventListener("abort", () => form.remove());
  const root = form.appendChild(document.createElement("div"));
  const sent: Event[] = [];
  form.addEventListener("submit", (event) => sent.push(event));
  const task = [
    { text: "Один", done: 1 as const },
    { text: "Три", done: 0 as const },
  ];
  const checklist = createChecklistEditor(host, root);
  checklist.set(task);

  // Queried anew on each call, since adding and removing rows changes the set of inputs.
  const fields = () => [...root.querySelectorAll("input")];
  fields()[0]?.focus();
  // The first Enter puts a blank after "Один" and focuses it for "Два"; the second leaves another
  // blank at place 2, which items() omits.
  await userEvent.keyboard("{Enter}Два{Enter}");
  expect(checklist.items()).toEqual([task[0], { text: "Два", done: 0 }, task[1]]);
  expect([fields().map(({ value }) => value), fields().indexOf(document.activeElement as HTMLInputElement)]).toEqual([
    ["Один", "Два", "", "Три"],
    2,
  ]);
  root.querySelector<HTMLElement>("[data-tsk-cl-del]")?.click();
  // task.length is still 2, so deleting a row did not reach the given array.
  expect([checklist.items(), task.length, sent]).toEqual([[{ text: "Два", done: 0 }, task[1]], 2, []]);

  // Three rows are left, blank included: 17 presses reach 20, and the eighteenth gives the single
  // toast.
  for (let place = 0; place < 18; place++) root.querySelector<HTMLElement>("[data-tsk-cl-add]")?.click();
  expect([fields().length, toasts]).toEqual([20, ["Максимум 20 пунктов"]]);
});
