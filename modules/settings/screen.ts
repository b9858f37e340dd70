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
import { accessAdmin } from "./access-admin";
import { accountSecurity } from "./account-security";
import { createArrivingPanes } from "./arriving-panes";
import { syncTeamAccessHiring } from "./hiring-section";
import { createHiringTab } from "./hiring-tab";
import { bindPanes, switchSettingsTab } from "./panes";
import { profileEditor } from "./profile-editor";
import { settingsTabs } from "./settings-tabs";
import { openTeamAccessCity } from "./team-access";

/** The other panes are forms, and a repaint could wipe what an administrator has not saved yet. */
async function reloadTab(tab: string, context: LiveReloadContext): Promise<unknown> {
  const quiet = { ...context, quiet: true };
  if (tab === "regs") return globals.setupRegAdmin(quiet);
  if (tab === "academy") return globals.refreshTeamLive(context);
  if (tab === "hiring") return globals.refreshHiringSettings(context);
  if (tab === "reminders") return globals.refreshReminders(context);
  if (tab !== "users") return false;
  // Both to their end: neither may still be painting when the quiet reload is over.
  const reads = await Promise.allSettled([accessAdmin.loadUserGrants(quiet), globals.loadAccessDelegations(quiet)]);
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

/** False where the person has no such tab. The tab's own module marks its records with `data-<type>-id`. */
function reveal({ kind, id, stage }: RevealTarget): boolean | Promise<boolean> {
  const tab = TABS_OF_TARGETS[kind];
  if (!tab || !settingsTabs.openSettingsSection(tab)) return false;
  if (!id) return true;
  if (kind === "city") return revealPassport(String(id), stage);
  const pane = `#settingsPage [data-settings-pane="${tab}"]`;
  const mark = CSS.escape(String(id));
  return revealSoon(() => document.querySelector(`${pane} :is([data-reg-id="${mark}"], [data-${kind}-id="${mark}"])`));
}

export default defineScreen({
  routes: ["settings"],
  offers: ["switchSettingsTab", "openProfileDialog", "openSecurityDialog", "openTeamAccessCity"],
  ifLoaded: ["renderProfileCities", "syncTeamAccessHiring"],
  mount(host) {
    const { settingsPage, notifTabBtn, remindersTabBtn, achievementsTabBtn, expenseCategoriesTabBtn, academyTabBtn } =
      findElements({
        settingsPage: "element",
        notifTabBtn: "button",
        remindersTabBtn: "button",
        achievementsTabBtn: "button",
        expenseCategoriesTabBtn: "button",
        academyTabBtn: "button",
      });
    const { profile } = host.state;
    // A recruiter has neither the bell nor pushes.
    for (const tab of [notifTabBtn, achievementsTabBtn]) tab.hidden = isHiringOnly(profile);
    // An observer may write none, so there is nothing to list either.
    remindersTabBtn.hidden = !profile || isReadOnlyProfile(profile) || isHiringOnly(profile);
    for (const tab of [expenseCategoriesTabBtn, academyTabBtn]) tab.hidden = !profile?.can_manage_users;
    const activeTab = () => settingsTabs.activeTab(settingsPage);
    const panes = createArrivingPanes(host);
    const hiringTab = createHiringTab(host);
    bindPanes(host, panes);
    bindLook(settingsPage, host.signal);
    return {
      /** Every pane is read when its own tab opens; only the registrations are counted on theirs. */
      open(visit) {
        syncTeamAccessHiring();
        warnOnFailure("[settings] users admin failed", accessAdmin.setupUsersAdmin);
        panes.begin(visit);
        visit.track(hiringTab.load(visit));
        visit.track(globals.setupRegAdmin());
        settingsTabs.setupSettingsTabs();
      },
      reload(context) {
        if (hiringTab.status.failure) void hiringTab.refresh(context);
        return reloadTab(activeTab(), context);
      },
      selection: activeTab,
      reveal,
      edits: "#settingsPage",
      // Nothing else here is the current city's, and opening anew would wipe the forms.
      cityChanged: (visit) => Promise.all([accessAdmin.showAppointments(), hiringTab.load(visit)]),
      switchSettingsTab,
      openTeamAccessCity,
      syncTeamAccessHiring,
      openProfileDialog: profileEditor.openProfileDialog,
      openSecurityDialog: accountSecurity.openSecurityDialog,
      renderProfileCities: profileEditor.renderProfileCities,
    };
  },
});
