import { findElements } from "../../../lib/dom/elements";
import { bindActions } from "../../../lib/screen/actions";
import { createModal } from "../../../lib/screen/modal";
import type { Director, Part } from "../context";

/** «Что добавить?» leads to the field on «Финансы». Gives what opens it. */
export function createAddMenu(director: Director, parts: readonly Part[]): () => void {
  const { dirbAddDialog } = findElements({ dirbAddDialog: "dialog" });
  const menu = createModal(director.host, dirbAddDialog);

  async function dirbQuickAdd(choice: string): Promise<void> {
    menu.close();
    if (!choice) return;
    // The fields are there only once the view's data has come.
    if (!director.shows("finance")) await director.setDirView("finance");
    if (!director.shows("finance")) return;
    for (const part of parts) part.quickAdd?.(choice === "settle" ? "settle" : "expense");
  }

  bindActions(director.host, dirbAddDialog, { click: { "add-choice": dirbQuickAdd } });
  return menu.open;
}
