import type { LiveReloadContext } from "../../contracts/live";
import type { RevealTarget } from "../../contracts/screen";
import { warnOnFailure } from "../../lib/async";
import { defineScreen } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";
import { globals } from "../../lib/globals";
import { bindLook } from "../../lib/screen/look/keyboard";
import { revealSoon } from "../../lib/screen/reveal";
import { type AccessAdmin, createAccessAdmin } from "./access-admin";
import { createAccountSecurity } from "./account-security";
import { createArrivingPanes } from "./arriving-panes";
import { releaseHiringSection, syncTeamAccessHiring } from "./hiring-section";
import { createHiringTab } from "./hiring-tab";
import { mountLookPane, openingsOf } from "./panes";
import { createProfileEditor } from "./profile-editor";
import { renderProfileCities } from "./profile-editor/identity";
import { createSettingsTabs } from "./settings-tabs";
import { createTeamAccessLinks } from "./team-access";

/** The profile menu's old destinations, now tabs of the one screen. */
const RENAMED_TABS = new Map([
  ["", "profile"],
  ["notifications", "general"],
  ["preferences", "look"],
]);

/** The other panes are forms, and a repaint could wipe what an administrator has not saved yet. */
async function reloadTab(tab: string, access: AccessAdmin, context: LiveReloadContext): Promise<unknown> {
  const quiet = { ...context, quiet: true };
  if (tab === "regs") return globals.setupRegAdmin(quiet);
  if (tab === "academy") return globals.refreshTeamLive(context);
  if (tab === "hiring") return globals.refreshHiringSettings(context);
  if (tab === "reminders") return globals.refreshReminders(context);
  if (tab !== "users") return false;
  // Both to their end: neither may still be painting when the quiet reload is over.
  const reads = await Promise.allSettled([access.load(quiet), globals.loadAccessDelegations(quiet)]);
  return reads.every((read) => read.status === "fulfilled" && read.value === true);
}

/** Where a notification leads: by the type of its record, else by its own kind. */
const TABS_OF_TARGETS: Readonly<Record<string, string>> = {
  app_update: "about",
  city: "city",
  hiring_sms_problem: "hiring",
  registration: "regs",
  reminder: "reminders",
  system: "system",
};

/** What a notification tells of a city is a step of its automation. */
async function revealPassport(city: string, stage: unknown): Promise<true> {
  await globals.openCityAutomation(city);
  const step = `#cityAutomationDialog [data-stage-id="${CSS.escape(String(stage))}"]`;
  if (stage) void revealSoon(() => document.querySelector(step));
  return true;
}

export default defineScreen({
  routes: ["settings"],
  offers: ["switchSettingsTab", "openSecurityDialog", "openTeamAccessCity"],
  ifLoaded: ["renderProfileCities", "syncTeamAccessHiring", "loadUserGrants"],
  firstReads: ["/api/hiring/sources?city={city}&includeDisabled=1", "/api/registrations"],
  companions: ["notifications.registrations"],
  mount(host) {
    const {
      settingsPage,
      notifTabBtn,
      remindersTabBtn,
      achievementsTabBtn,
      expenseCategoriesTabBtn,
      academyTabBtn,
      profileCities,
    } = findElements({
      settingsPage: "element",
      notifTabBtn: "button",
      remindersTabBtn: "button",
      achievementsTabBtn: "button",
      expenseCategoriesTabBtn: "button",
      academyTabBtn: "button",
      profileCities: "element",
    });
    const { profile } = host.state;
    // A recruiter has neither the bell nor pushes.
    for (const tab of [notifTabBtn, achievementsTabBtn]) tab.hidden = isHiringOnly(profile);
    // An observer may write none, so there is nothing to list either.
    remindersTabBtn.hidden = !profile || isReadOnlyProfile(profile) || isHiringOnly(profile);
    for (const tab of [expenseCategoriesTabBtn, academyTabBtn]) tab.hidden = !profile?.can_manage_users;

    const access = createAccessAdmin(host);
    const security = createAccountSecurity(host);
    const panes = createArrivingPanes(host);
    const hiringTab = createHiringTab(host);
    const openings = openingsOf({ showProfile: createProfileEditor(host), loadSecurity: security.load, access });
    const tabs = createSettingsTabs(host, {
      opened(tab, show) {
        panes.bring(tab, show);
        warnOnFailure(`[settings] the tab "${tab}" was not read`, async () => openings[tab]?.());
      },
      mayLeave: (tab) => tab !== "users" || (access.release() && releaseHiringSection()),
    });
    mountLookPane();
    bindLook(settingsPage, host.signal);

    /** False where the person has no such tab. The tab's own module marks its records with `data-<type>-id`. */
    function reveal({ kind, id, stage }: RevealTarget): boolean | Promise<boolean> {
      const tab = TABS_OF_TARGETS[kind];
      if (!tab || !tabs.show(tab)) return false;
      if (!id) return true;
      if (kind === "city") return revealPassport(String(id), stage);
      const pane = `#settingsPage [data-settings-pane="${tab}"]`;
      const mark = CSS.escape(String(id));
      return revealSoon(() =>
        document.querySelector(`${pane} :is([data-reg-id="${mark}"], [data-${kind}-id="${mark}"])`),
      );
    }

    return {
      /** Every pane is read when its own tab opens; only the registrations are counted on theirs. */
      open(visit) {
        syncTeamAccessHiring();
        panes.begin(visit);
        // First the tab: what leaves under another one is neither kept on the device nor answered by it.
        tabs.begin();
        visit.track(hiringTab.load(visit));
        visit.track(globals.setupRegAdmin());
      },
      reload(context) {
        if (hiringTab.status.failure) void hiringTab.refresh(context);
        return reloadTab(tabs.active(), access, context);
      },
      reloadsEveryMs: 10_000,
      selection: tabs.active,
      reveal,
      edits: "#settingsPage",
      // Nothing else here is the current city's, and opening anew would wipe the forms.
      cityChanged: (visit) => Promise.all([access.showAppointments(), hiringTab.load(visit)]),
      switchSettingsTab: (name = "") => void tabs.show(RENAMED_TABS.get(name) ?? name),
      openSecurityDialog(part = "sessions") {
        security.showPart(part);
        tabs.show("security");
      },
      openTeamAccessCity: createTeamAccessLinks(access, tabs),
      syncTeamAccessHiring,
      renderProfileCities: () => renderProfileCities(profileCities, host.state),
      loadUserGrants: access.load,
    };
  },
});
