import type { DayChecksSnapshot } from "../../../contracts/checks";
import { refreshRevenueChecksBadges, renderChecksMismatch } from "../check-delivery/reconciliation";
import { elements, engine, state } from "../page";
import { paintBoard } from "../view/board";
import { indexChecks } from "./indexes";

/** The amount of a recorded check is being edited in place. */
export function isCheckBeingEdited(): boolean {
  return elements.todayPage.querySelector("[data-check-row] input") !== null;
}

/** Replaces the indexes through which rows find their checks, and paints what shows them. */
export function renderChecksBoard(snapshot: DayChecksSnapshot): void {
  const indexes = indexChecks(snapshot);
  Object.assign(state, indexes);
  // While the read has yet to admit these checks, it repaints the feed and the cards itself, once.
  const admitted = state._workdayChecksReadStatus?.status !== "pending";
  if (admitted) paintBoard({ checksOnly: true });
  renderChecksMismatch();
  engine.loadCheckDeliveryInbox(false);
  if (admitted) refreshRevenueChecksBadges();
}
