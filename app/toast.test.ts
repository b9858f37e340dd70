/*
 * Checks in a real page that a toast shown just before a modal dialog is opened a second time,
 * over it.
 */
import { expect, test } from "vitest";
import { elements } from "./state";
import { showToast } from "./toast";

test("a message that says why a dialog opens stands above that dialog", async () => {
  document.body.innerHTML = `<div id="toast" popover="manual"></div><dialog></dialog>`;
  const [toast, dialog] = [document.querySelector("div"), document.querySelector("dialog")];
  if (!toast || !dialog) throw new Error("The page was not built");
  elements.toast = toast;
  const enteredOver: boolean[] = [];
  toast.addEventListener("beforetoggle", ({ newState }) => {
    // The top layer stacks by order of entry, so only an opening with the dialog already open puts
    // the toast above.
    if (newState === "open") enteredOver.push(dialog.open);
  });
  showToast("Впиши план города", "error");
  dialog.showModal();
  await expect.poll(() => enteredOver).toEqual([false, true]);
});
