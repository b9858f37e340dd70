// The photographer's side of the shift schedule: open places and own requests, and the days that suit them.
import { defineEntry } from "../../../lib/define-entry";
import { cabinetHost } from "../cabinet";
import { createAvailability } from "./availability";
import { createSlots } from "./slots";

export default defineEntry({
  offers: ["portalSlotsTab", "portalAvailabilityTab"],
  mount(appHost) {
    const host = cabinetHost(appHost);
    const [slots, availability] = [createSlots(host), createAvailability(host)];
    return { portalSlotsTab: () => slots, portalAvailabilityTab: () => availability };
  },
});
