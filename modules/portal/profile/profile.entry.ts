// The photographer's own profile: contacts, photo, the autumn's plans, password and devices.
import type { PortalTab } from "../../../contracts/portal";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { globals } from "../../../lib/globals";
import { loadSecurityOffline } from "../../../lib/net/security-offline";
import { bindActions } from "../../../lib/screen/actions";
import { cabinetHost } from "../cabinet";
import { mountHomeSwitch } from "../home/preference";
import { createAutumn } from "./autumn";
import { createContacts } from "./contacts";
import { createPassword } from "./password";
import { createPhoto } from "./photo";
import { createProfileRead } from "./record";
import { createSessions } from "./sessions";

/** Lets a new password be proposed later without a network. Nothing on this tab depends on it. */
function primeCredential(employeeId: string): Promise<unknown> {
  return loadSecurityOffline()
    .then((security) => security.prime("credential", `emp:${employeeId}`))
    .catch(() => undefined);
}

export default defineEntry({
  offers: ["portalProfileTab"],
  offersQuietly: ["loadMyProfile"],
  mount(appHost) {
    const host = cabinetHost(appHost);
    const { portalHomeSwitchPlace, profileOffline, profileOfflineEntries, profileRetryBtn } = findElements({
      portalHomeSwitchPlace: "element",
      profileOffline: "element",
      profileOfflineEntries: "element",
      profileRetryBtn: "button",
    });
    const reload = (): Promise<boolean> => record.reload();
    const sessions = createSessions(host);
    const password = createPassword(host, sessions.load);
    const [contacts, photo, autumn] = [createContacts(host, reload), createPhoto(host, reload), createAutumn(host)];
    const record = createProfileRead(host, {
      paint(profile) {
        contacts.paint(profile);
        photo.paint(profile);
        if (profile && !profile.isSaved) password.paint(profile.account);
      },
      onStatus: contacts.onStatus,
    });

    async function readProfile(): Promise<void> {
      if (!(await reload()) || !record.data) return;
      const { context, employee } = record.data;
      const prepare = () => primeCredential(employee.id).then(contacts.recallVk);
      await Promise.all([globals.loadMyDuelCenter?.({ quiet: true }), context && prepare()]);
    }

    const tab: PortalTab = {
      open(visit) {
        for (const block of [contacts, photo, password]) block.open();
        return Promise.all([readProfile(), autumn.open(visit), sessions.load(visit)]);
      },
    };

    mountHomeSwitch(host, portalHomeSwitchPlace);
    // In a preview the device is somebody else's.
    profileOffline.hidden = Boolean(appHost.state.portalAs);
    globalThis.TarkelOfflineAccess?.syncControl();
    globalThis.TarkelOfflineWorkset?.mountEntry(profileOfflineEntries);
    globalThis.TarkelOfflineReads?.mountEntry(profileOfflineEntries);
    bindActions(host, profileRetryBtn, { click: { "profile-retry": () => globals.setPortalTab("profile") } });
    return {
      portalProfileTab: () => tab,
      loadMyProfile: (options) => (options?.quiet ? record.refresh() : record.load()),
    };
  },
});
