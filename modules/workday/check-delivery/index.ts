// What stands between the photographers' checks and the day's money: bot checks that wait for a decision, and
// takings that fall short of the checks.
import { closest } from "../../../lib/dom/dom";
import { noteMoved } from "../../../lib/dom/not-taken";
import { handleAdminCheckEdit } from "../checks/editor";
import { elements, host } from "../page";
import { leadToWaiting, showIncidentGroup } from "./attention-board";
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

/** They head what has unfolded, which may lie below the edge of its queue. */
function showActions({ target }: Event): void {
  if (!(target instanceof HTMLDetailsElement) || !target.matches(".incident[open]")) return;
  noteMoved(target);
  target.querySelector(".incident-actions")?.scrollIntoView({ block: "nearest" });
}

export function wireCheckDelivery(): void {
  elements.checkDeliveryAttention.addEventListener("click", handleChecksBoardClick);
  elements.checkDeliveryAttention.addEventListener("toggle", showActions, { capture: true });
  elements.checksMismatch.addEventListener("click", handleChecksBoardClick);
  elements.betaChecks.addEventListener("click", handleAdminCheckEdit);
  elements.workdayWaiting.addEventListener("click", leadToWaiting);
  wireReviewDialog();
  elements.todayPage.addEventListener("click", handleShortfallTap);
  // Not with every key: half an amount is always below the checks, and the queue would come and go.
  elements.betaList.addEventListener("change", renderChecksMismatch);
}
