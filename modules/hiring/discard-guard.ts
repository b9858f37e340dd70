import type { Bridge } from "../../contracts/bridge";
import { closest } from "../../lib/dom/dom";

/** Escape and the dialog's own close buttons ask before they throw typed input away. */
export function installInterviewDiscardGuard(bridge: Bridge<"askConfirm" | "closeInterviewDialog">): void {
  const dialog = document.querySelector<HTMLDialogElement>("#interviewDialog");
  const form = document.getElementById("interviewForm");
  if (!dialog || !form) return;
  const marks = form.dataset;
  const isDirty = () => marks.tarkelDiscardDirty === "1" && marks.submitting !== "1";
  const forget = () => delete marks.tarkelDiscardDirty;

  async function requestClose(event: Event): Promise<void> {
    event.preventDefault();
    // The page's own listener would close the dialog without the question.
    event.stopPropagation();
    if (isDirty() && !(await bridge.askConfirm("Закрыть без сохранения? Введённые данные будут потеряны."))) return;
    forget();
    bridge.closeInterviewDialog();
  }

  for (const type of ["input", "change"]) {
    form.addEventListener(type, () => {
      if (dialog.open) marks.tarkelDiscardDirty = "1";
    });
  }
  dialog.addEventListener("close", forget);
  // A file field's cancelled picker bubbles up under the same name.
  dialog.addEventListener("cancel", (event) => event.target === dialog && isDirty() && requestClose(event));
  dialog.addEventListener("click", (event) => closest(event, "[data-dialog-dismiss]") && requestClose(event));
}
