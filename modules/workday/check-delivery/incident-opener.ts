import type { DeliveryIncident } from "../../../contracts/check-delivery";
import { cityOfIncident, openDayOfIncident } from "./incident-day";
import { openCheckDeliveryPreview } from "./review-dialog";

/** Opens the review of a bot check or, for a notice without an event, the workday on which it happened. */
export async function openCheckDeliveryIncident(incident: DeliveryIncident): Promise<boolean> {
  const id = Number(incident.id);
  if (incident.focusOnly || !(id > 0)) return openDayOfIncident(incident);
  const city = cityOfIncident(incident);
  return city !== "" && openCheckDeliveryPreview(id, city);
}
