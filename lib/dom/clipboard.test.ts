/*
 * Checks copyText's second way in a real browser: the rejected write sends it to copyBySelection,
 * which must select its field inside the dialog and hand the focus back.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { copyText } from "./clipboard";

test("without the clipboard's interface a text is copied out of a modal dialog, too", async () => {
  vi.spyOn(navigator.clipboard, "writeText").mockRejectedValue(new Error("plain HTTP"));
  const copied: unknown[] = [];
  // The event's target tells where the selection was: the temporary textarea gives its text,
  // anything else gives false, so a copy of the wrong thing shows up too.
  document.addEventListener("copy", ({ target }) => copied.push(target instanceof HTMLTextAreaElement && target.value));
  document.body.innerHTML = "<dialog><button>Скопировать</button></dialog>";
  document.querySelector("dialog")?.showModal();
  const answers: boolean[] = [];
  const button = document.querySelector("button") ?? expect.unreachable();
  button.addEventListener("click", async () => answers.push(await copyText("К выплате 5 000")));
  await userEvent.click(button);
  await expect.poll(() => answers).toEqual([true]);
  // Whoever copies by key goes on from the same button.
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => answers).toEqual([true, true]);
  expect(copied).toEqual(["К выплате 5 000", "К выплате 5 000"]);
});
