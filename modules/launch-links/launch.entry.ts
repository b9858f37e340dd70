// What joins the page to the Android app around it: what its widgets open, links that leave the page, and the widgets' setup.
import { defineEntry } from "../../lib/define-entry";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { globals } from "../../lib/globals";
import { isApkApp } from "../../lib/installed-app";
import { takeLaunchLink } from "../../lib/launch-link";
import { readSession, removeSession } from "../../lib/storage";
import { followLaunchLink } from "./actions";
import { bindExternalLinks } from "./external-links";

const SETUP_PARAMETER = "widgetSetup";
/** The app may leave the time at which somebody began to set a widget up. */
const SETUP_MARK = "tk:widget:setup-pending";
const SETUP_MARK_LIFETIME_MS = 300_000;

function takeSetupRequest(): boolean {
  const askedAt = Number(readSession(SETUP_MARK));
  removeSession(SETUP_MARK);
  const age = Date.now() - askedAt;
  const address = new URL(location.href);
  const isAsked = address.searchParams.get(SETUP_PARAMETER) === "1";
  if (isAsked) {
    address.searchParams.delete(SETUP_PARAMETER);
    history.replaceState(history.state, "", address);
  }
  return isAsked || (askedAt > 0 && age >= 0 && age <= SETUP_MARK_LIFETIME_MS);
}

export default defineEntry({
  startsFor: ["manager", "recruiter", "photographer"],
  mount(host) {
    return {
      async start() {
        bindExternalLinks(host);
        if (isApkApp() && takeSetupRequest()) void globals.openWidgetSetup();
        const link = takeLaunchLink();
        if (link && !isHiringOnly(host.state.profile)) await followLaunchLink(host, link);
      },
    };
  },
});
