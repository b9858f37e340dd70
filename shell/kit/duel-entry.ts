import { closest } from "../../lib/dom/dom";
import { globals } from "../../lib/globals";
import { showToast } from "../toast/toast";

/** A control that starts a duel works on any screen. One that the arena's own listener took is left to it. */
export async function handleDuelEntryClick(event: Event): Promise<void> {
  const entry = closest(event, '[data-duels-new], [data-duels-section="create"]');
  if (!entry || event.defaultPrevented) return;
  event.preventDefault();
  entry.setAttribute("aria-busy", "true");
  try {
    await globals.openDuelCreation(entry.dataset.duelsNew);
  } catch (error) {
    console.warn("[duels] entry safety net failed", error);
    showToast("Не удалось открыть создание зарубы", "error");
  } finally {
    entry.removeAttribute("aria-busy");
  }
}

export function bindDuelEntry(): void {
  document.addEventListener("click", handleDuelEntryClick);
}
