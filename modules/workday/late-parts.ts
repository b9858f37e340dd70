/*
 * Attaches the parts of the day that load after its first frame, by calling the wiring of each in
 * turn.
 */
import { wireCheckDelivery } from "./check-delivery";
import { wireDayClosing } from "./closing";
import { wireReceipts } from "./proofs";
import { wireRangeReports } from "./range-reports/controls";
import { setupBandEditor } from "./summary-band";

export function wireLateParts(): void {
  wireDayClosing();
  wireReceipts();
  wireCheckDelivery();
  wireRangeReports();
  setupBandEditor();
}
