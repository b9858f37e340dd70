// The settings' tab «Найм». It needs nothing of hiring's lists, so it comes without them.
import type { LiveReloadContext } from "../../../contracts/live";
import { defineEntry } from "../../../lib/define-entry";
import { createSmsPane } from "./sms/pane";
import { createSourcesSection } from "./sources";

declare global {
  interface Globals {
    /** Shows the tab once the catalogue says that the person may edit it. The settings' page must be there. */
    setupHiringSettings(): Promise<unknown>;
    openHiringSourcesSettings(): Promise<unknown> | undefined;
    /** Moves the SMS log on, and leaves what is not saved alone. */
    refreshHiringSettings(context: LiveReloadContext): Promise<boolean> | undefined;
  }
}

export default defineEntry({
  offers: ["setupHiringSettings"],
  ifLoaded: ["openHiringSourcesSettings", "refreshHiringSettings"],
  mount(host) {
    const sources = createSourcesSection(host);
    const sms = createSmsPane(host);
    return {
      setupHiringSettings: () => sources.load(),
      openHiringSourcesSettings: () => Promise.all([sms.load(), sources.load({ force: true })]),
      refreshHiringSettings: sms.refresh,
    };
  },
});
