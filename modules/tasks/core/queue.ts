import { globals } from "../../../lib/globals";
import "./queue.css";

/**
 * Above a list: the new tasks that wait on this device, and what was refused, to be sent again or removed. What waits for a
 * listed task stands in its row: a card that comes here for it would push the list away under the next press.
 */
export function taskPendingMarker(place: HTMLElement): Promise<void> {
  place.classList.add("task-queue");
  Object.assign(place.dataset, { entityPrefix: "/api/tasks", refusedOnlyOf: "/api/tasks/", unconfirmedOnly: "" });
  return globals.renderWaitingActions(place);
}
