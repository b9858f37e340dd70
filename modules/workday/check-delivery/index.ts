// What stands between the photographers' checks and the day's money: bot checks that wait for a decision, and
// takings that fall short of the checks.
import { closest } from "../../../lib/dom/dom";
import { handleAdminCheckEdit } from "../checks/editor";
import { elements, host } from "../page";
import { showIncidentGroup } from "./attention-board";
import { actOnGuardEvent, approveSenderChecks, resolveDeliveryEvent } from "./guard-actions";
import { alignTakings, renderChecksMismatch } from "./reconciliation";
import { openCheckDeliveryPreview, wireReviewDialog } from "./review-dialog";

/** The first match wins. */
const BOARD_CONTROLS: readonly [selector: string, act: (control: HTMLElement) => unknown][] = [
  ["[data-incident-filter]", ({ dataset }) => showIncidentGroup(dataset.incidentFilter)],
  ["[data-approve-guard-group]", approveSenderChecks],
  ["[data-check-guard-action]", actOnGuardEvent],
  [
    "[data-preview-check-delivery]",
    ({ dataset }) => openCheckDeliveryPreview(dataset.previewCheckDelivery ?? "", host.city.code()),
  ],
  ["[data-resolve-check-delivery]", resolveDeliveryEvent],
  ["[data-apply-rev]", alignTakings],
];

export async function handleChecksBoardClick(event: Event): Promise<unknown> {
  for (const [selector, act] of BOARD_CONTROLS) {
    const control = closest(event, selector);
    if (control) return act(control);
  }
  return handleAdminCheckEdit(event);
}

function handleShortfallTap(event: Event): void {
  const chip = closest(event, "[data-rev-chip]");
  if (!chip) return;
  event.preventDefault();
  alignTakings(chip);
}

export function wireCheckDelivery(): void {
  elements.checkDeliveryAttention.addEventListener("click", handleChecksBoardClick);
  elements.checksMismatch.addEventListener("click", handleChecksBoardClick);
  elements.betaChecks.addEventListener("click", handleAdminCheckEdit);
  wireReviewDialog();
  elements.todayPage.addEventListener("click", handleShortfallTap);
  // Not with every key: half an amount is always below the checks, and the queue would come and go.
  elements.betaList.addEventListener("change", renderChecksMismatch);
}
