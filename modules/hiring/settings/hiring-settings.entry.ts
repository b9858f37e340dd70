// The settings' tab «Найм». It needs nothing of hiring's lists, so it comes without them.
import type { LiveReloadContext } from "../../../contracts/live";
import { defineEntry } from "../../../lib/define-entry";
import { createSmsPane } from "./sms/pane";
import { createSourcesSection } from "./sources";

declare global {
  interface Globals {
    /** Hides the tab when the catalogue says that the person may not edit it. The settings' page must be there. */
    openHiringSourcesSettings(): Promise<unknown>;
    /** Moves the SMS log on, and leaves what is not saved alone. */
    refreshHiringSettings(context: LiveReloadContext): Promise<boolean> | undefined;
  }
}

export default defineEntry({
  offers: ["openHiringSourcesSettings"],
  ifLoaded: ["refreshHiringSettings"],
  mount(host) {
    const sources = createSourcesSection(host);
    const sms = createSmsPane(host);
    return {
      openHiringSourcesSettings: () => Promise.all([sms.load(), sources.load({ force: true })]),
      refreshHiringSettings: sms.refresh,
    };
  },
});
