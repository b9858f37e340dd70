// Where the app could not start: opens the first section that the person of this device may work in without a network.
import { defineEntry } from "../../lib/define-entry";
import { globals } from "../../lib/globals";
import { adoptSavedIdentity } from "./outbox/identity-record";
import { PWA } from "./outbox/state";

declare global {
  interface Globals {
    /** Answers whether anything opened. */
    pwaHiringOpenOffline?(): Promise<boolean | undefined>;
  }
}

export default defineEntry({
  offersQuietly: ["pwaHiringOpenOffline"],
  mount: ({ state }) => ({
    async pwaHiringOpenOffline() {
      const identity = await adoptSavedIdentity(globalThis.TarkelOfflineAccess?.capture() ?? (() => true));
      if (identity) {
        // The hiring forms ask for the city's clock, and go by the list of cities.
        Object.assign(state, { cities: identity.cities, summaryCity: identity.cities[0]?.code ?? "" });
        const openers = [
          () => globals.openHiringWorkspace?.(identity),
          () => globals.pwaShiftOpenOffline?.(),
          () => globals.pwaReminderOpenOffline?.(),
        ];
        for (const open of openers) if (await open()?.catch(() => false)) return true;
        Object.assign(state, { cities: [], summaryCity: "" });
        PWA.hiringOfflineIdentity = null;
      }
      return (await globalThis.TarkelOfflineResources?.openCold()) ?? false;
    },
  }),
});
