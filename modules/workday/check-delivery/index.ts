// What stands between the photographers' checks and the day's money: bot checks that wait for a decision, and
// takings that fall short of the checks.
import { closest } from "../../../lib/dom/dom";
import { expose, globals } from "../../../lib/globals";
import { elements } from "../page";
import { renderCheckDeliveryAttention, showIncidentGroup } from "./attention-board";
import { actOnGuardEvent, approveSenderChecks, resolveDeliveryEvent } from "./guard-actions";
import { openCheckDeliveryIncident } from "./incident-opener";
import { alignTakings, refreshRevenueChecksBadges, renderChecksMismatch } from "./reconciliation";
import { handleReviewClick, openCheckDeliveryPreview } from "./review-dialog";

/** The first match wins. */
const BOARD_CONTROLS: readonly [selector: string, act: (control: HTMLElement) => unknown][] = [
  ["[data-incident-filter]", ({ dataset }) => showIncidentGroup(dataset.incidentFilter)],
  ["[data-approve-guard-group]", approveSenderChecks],
  ["[data-check-guard-action]", actOnGuardEvent],
  [
    "[data-preview-check-delivery]",
    ({ dataset }) => openCheckDeliveryPreview(dataset.previewCheckDelivery ?? "", globals.currentCity()),
  ],
  ["[data-resolve-check-delivery]", resolveDeliveryEvent],
  ["[data-apply-rev]", alignTakings],
];

async function handleChecksBoardClick(event: Event): Promise<unknown> {
  for (const [selector, act] of BOARD_CONTROLS) {
    const control = closest(event, selector);
    if (control) return act(control);
  }
  return globals.handleAdminCheckEdit?.(event);
}

function handleShortfallTap(event: Event): void {
  const chip = closest(event, "[data-rev-chip]");
  if (!chip) return;
  event.preventDefault();
  alignTakings(chip);
}

/** A listener that is added again is not added twice. */
function bindChecksBoardOnce(): void {
  elements.checksBoard?.addEventListener("click", handleChecksBoardClick);
}

export function wireCheckDelivery(): void {
  elements.checkDeliveryAttention?.addEventListener("click", handleChecksBoardClick);
  elements.checksMismatch?.addEventListener("click", handleChecksBoardClick);
  elements.checkDeliveryDialog?.addEventListener("click", handleReviewClick);
  elements.todayPage?.addEventListener("click", handleShortfallTap);
  // Not with every key: half an amount is always below the checks, and the queue would come and go.
  elements.betaList?.addEventListener("change", renderChecksMismatch);
}

expose({
  renderCheckDeliveryAttention,
  renderChecksMismatch,
  refreshRevenueChecksBadges,
  bindChecksBoardOnce,
  handleChecksBoardClick,
  openCheckDeliveryPreview,
  openCheckDeliveryIncident,
});
