/*
 * Drives the editor in a browser with remarks typed outside it, in «Работа без связи», while the
 * network is off. The helper types a remark and waits until the queue has it. The test then lets a
 * colleague change one of the two rows first, opens the plan and follows both remarks as drafts
 * through the conflict to the saved rows.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import {
  fieldOf,
  openEditor,
  press,
  SAVED,
  saysStatus,
  shows,
  textOf,
  typeAndLeave,
  waitingEntries,
} from "./editor.fixture";

const offline = page.getByRole("dialog", { name: "Работа без связи" });

/** The saved plans are shown. */
async function remark(name: string, text: string): Promise<void> {
  const form = document.querySelector(`dialog[open] [data-subject="${name}"] details`);
  if (!form) return expect.unreachable(`There is no form for ${name}`);
  await userEvent.click(form.querySelector("summary") ?? form);
  // The textarea is waited for, as it may not exist until the click has opened the form.
  await userEvent.fill(await vi.waitUntil(() => form.querySelector("textarea")), text);
  await userEvent.click(form.querySelector("[type=submit]") ?? form);
  await expect.poll(() => form.textContent).toContain("Сохранено в очереди");
}

test("remarks typed in «Работа без связи» are the plan's own drafts once a colleague was faster with one of them", async () => {
  const { colleague, first, second, third, savedRow, setOnline, openPlan } = await openEditor();
  await press("close");
  setOnline(false);
  await globalThis.TarkelOfflineOperations?.open();
  await offline.getByRole("button", { name: "Командные планы" }).click();
  await remark(first.name, "Моя");
  await remark(second.name, "Вторая");
  await offline.getByRole("button", { name: "Закрыть" }).click();
  await colleague.patch(first.name, { note: "Чужая" });
  setOnline(true);
  // The second remark is not refused itself: it is pending behind the first, and takeOverRemarks
  // reaches it through chainedTo.
  await expect.poll(async () => (await waitingEntries()).map(({ status }) => status)).toEqual(["failed", "pending"]);

  await openPlan();
  await typeAndLeave(fieldOf(third.id, "minimumTarget"), "4500");
  await shows("[data-dp-failure]", "План изменился в другом окне");
  await expect.poll(() => textOf("[data-dp-theirs]")).toMatch(/: Чужая$/);
  expect(fieldOf(first.id, "note").value).toBe("Моя");
  // Read before the choice is made: the disputed row still holds the colleague's text, while the
  // second draft has already been saved.
  expect([(await savedRow(first)).note, (await savedRow(second)).note]).toEqual(["Чужая", "Вторая"]);
  await press("mine");
  await saysStatus(SAVED);
  const rows = await Promise.all([first, second, third].map(savedRow));
  // The typed 4500 is stored in minor units, 4500 × 100 = 450_000.
  expect(rows.map(({ note, targets }) => [note, targets.minimumMinor])).toEqual([
    ["Моя", expect.any(Number)],
    ["Вторая", expect.any(Number)],
    ["", 450_000],
  ]);
  expect(await waitingEntries()).toEqual([]);
});
