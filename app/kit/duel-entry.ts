/*
 * Handles a click on a control that starts a duel: it finds the control, loads the workday module
 * and calls its `openDuelCreation`. The control is marked busy meanwhile, and a failed load or
 * opening ends in a warning and a toast.
 */
import { closest } from "../../lib/dom/dom";
import { expose, globals } from "../../lib/globals";
import { asRecord } from "../../lib/parse";

/** Opens the creator also for a click that came before the arena had wired its own listeners. */
async function handleDuelEntryClick(event: Event): Promise<void> {
  const entry = closest(event, '[data-duels-new], [data-duels-section="create"]');
  if (!entry) return;
  // Must stand before the first `await`: once the dispatch is over, the default action can no
  // longer be prevented.
  event.preventDefault();
  // A value other than these two becomes `undefined`, and the creator opens without a kind.
  const kind = ["cities", "photographers"].find((known) => known === entry.dataset.duelsNew);
  entry.setAttribute("aria-busy", "true");
  try {
    const { openDuelCreation } = asRecord(await globals.loadWorkdayScreenModule());
    if (typeof openDuelCreation !== "function") throw new Error("TarkelWorkdayScreen offers no openDuelCreation");
    await openDuelCreation(kind);
  } catch (error) {
    console.warn("[duels] entry safety net failed", error);
    globals.showToast("Не удалось открыть создание зарубы", "error");
  } finally {
    entry.removeAttribute("aria-busy");
  }
}

expose({ handleDuelEntryClick });
