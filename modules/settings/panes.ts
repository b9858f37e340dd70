import type { Host } from "../../contracts/host";
import { cityFacts } from "../../lib/domain/city";
import { globals } from "../../lib/globals";
import { accessAdmin } from "./access-admin";
import { accountSecurity } from "./account-security";
import type { ArrivingPanes } from "./arriving-panes";
import { releaseHiringSection } from "./hiring-section";
import { profileEditor } from "./profile-editor";
import { settingsTabs } from "./settings-tabs";

/** The profile menu's old destinations, now tabs of the one screen. */
const RENAMED_TABS = new Map([
  ["notifications", "general"],
  ["preferences", "look"],
]);

export function switchSettingsTab(name = ""): void {
  settingsTabs.openSettingsSection(RENAMED_TABS.get(name) ?? (name || "profile"));
}

function bindOfflineCard(): void {
  const entries = document.getElementById("lookOfflineEntries");
  globalThis.TarkelOfflineAccess?.syncControl();
  globalThis.TarkelOfflineWorkset?.mountEntry(entries);
  globalThis.TarkelOfflineReads?.mountEntry(entries);
  const status = document.getElementById("lookOfflineAccessStatus");
  if (entries && status) void globals.offerSavedSections(entries, status);
}

/** Hands each pane what it needs and wires its controls. */
export function bindPanes(host: Host, { bring: bringPane }: ArrivingPanes): void {
  const { state, toast } = host;
  const shared = {
    getState: () => state,
    getElements: () => globals.elements,
    showToast: toast,
    host,
  };
  const { frontendApiFunction, updateSidebarUser } = globals;
  const { openProfileDialog } = profileEditor;
  const cityTitleOf = (code: string) => cityFacts(state.cities, code).title;
  const releaseAccessPane = () => accessAdmin.releasePane() && releaseHiringSection();

  settingsTabs.bind({ ...shared, frontendApiFunction, releaseAccessPane, bringPane });
  profileEditor.bind({ ...shared, switchSettingsTab, updateSidebarUser, cityTitleOf });
  accessAdmin.bind(host);
  accountSecurity.bind({ ...shared, openProfileDialog });
  accountSecurity.bindAccountSecurityEvents();

  // The look and the phone's tab bar are the shell's; only their controls are here.
  globals.bindLookPane();
  globals.bindPreferenceControls();
  bindOfflineCard();
  globalThis.TarkelScreenAccess?.applyRoleMobileNavigation();
}
