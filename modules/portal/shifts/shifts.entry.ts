// The photographer's side of the shift schedule: open places and own requests, and the days that suit them.
import { defineEntry } from "../../../lib/define-entry";
import { cabinetHost } from "../cabinet";
import { createAvailability } from "./availability";
import { createSlots } from "./slots";

declare global {
  interface Globals {
    /** The week of open places where the app could not start. Answers whether it opened. */
    openShiftsOffline?(): Promise<boolean | undefined>;
  }
}

export default defineEntry({
  offers: ["portalSlotsTab", "portalAvailabilityTab"],
  offersQuietly: ["openShiftsOffline"],
  mount(appHost) {
    const host = cabinetHost(appHost);
    const [slots, availability] = [createSlots(host), createAvailability(host)];
    const { tab, openShiftsOffline } = slots;
    return { portalSlotsTab: () => tab, portalAvailabilityTab: () => availability, openShiftsOffline };
  },
});
