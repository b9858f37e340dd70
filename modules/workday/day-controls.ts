// Everything around the shift cards: the date, closing, receipts, bot checks, add-ons, periods and reports.
import "./addons";
import { closest } from "../../lib/dom/dom";
import { expose, globals } from "../../lib/globals";
import { wireAddonCorrection } from "./addons/addon-correction";
import { wireCheckDelivery } from "./check-delivery";
import { wireDayClosing } from "./closing";
import { elements, state } from "./page";
import { wireReceipts } from "./proofs";
import { wireRangeReports } from "./range-reports/wiring";

function sendPendingWrites(): void {
  if (state.route === "today" && globals.hasPendingWorkdayWrites()) globals.flushWorkdayPending();
}

/** A phone may end a hidden page without another word. The draft goes first: only that write is sure to finish. */
function secureEdits(): void {
  if (state.route !== "today" || !globals.hasPendingWorkdayWrites()) return;
  globals.persistDraft();
  globals.flushWorkdayPending();
}

function dismissDialog(event: Event): void {
  closest(event, "[data-dialog-dismiss]")?.closest("dialog")?.close();
}

function setupDayControls(): void {
  if (state.portalMode) return;
  document.addEventListener("visibilitychange", () => document.hidden && secureEdits());
  addEventListener("pagehide", secureEdits);
  addEventListener("online", sendPendingWrites);
  document.addEventListener("click", dismissDialog);
  elements.openPhotographerMode?.toggleAttribute("hidden", !globals.canWriteWorkday());

  wireDayClosing();
  wireReceipts();
  wireCheckDelivery();
  wireAddonCorrection();
  globals.wirePhotographerDialog();
  wireRangeReports();
}

expose({ setupDayControls });
