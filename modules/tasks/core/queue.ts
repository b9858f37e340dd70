import { globals } from "../../../lib/globals";
import "./queue.css";

/** Above a list: every task write of this device, where a refused one is sent again or removed. It follows the outbox. */
export function taskPendingMarker(place: HTMLElement): Promise<void> {
  place.classList.add("task-queue");
  Object.assign(place.dataset, { entityPrefix: "/api/tasks", unconfirmedOnly: "" });
  return globals.pwaRenderActions(place);
}
