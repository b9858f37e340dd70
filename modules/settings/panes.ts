// What each tab reads when it is opened, whichever area its pane is of.
import { globals } from "../../lib/globals";
import type { AccessAdmin } from "./access-admin";

/** Of a pane whose content comes when it is first opened: the note says so when it did not. */
async function noteArrival(noteId: string, opening: Promise<unknown> | undefined): Promise<void> {
  const hasArrived = (await opening) !== undefined;
  document.getElementById(noteId)?.toggleAttribute("hidden", hasArrived);
}

interface OwnPanes {
  showProfile(): void;
  loadSecurity(): unknown;
  access: AccessAdmin;
}

/** What opens the panes that this screen brings itself. The others are in `arriving-panes.ts`. */
export function openingsOf({ showProfile, loadSecurity, access }: OwnPanes): Readonly<Record<string, () => unknown>> {
  return {
    profile: showProfile,
    security: loadSecurity,
    look: () => globals.setupPreferences(),
    general() {
      void globals.initNotifRoleDefaults();
      return noteArrival("notifSettingsUnloaded", globals.loadNotifPrefs());
    },
    reminders: () => globals.loadReminders(),
    achievements: () => globals.loadRoleAchievements(),
    about: () => noteArrival("aboutUnloaded", globals.renderAboutPane()),
    users: () => Promise.all([access.load(), globals.loadAccessDelegations()]),
    academy: () => noteArrival("academyUnloaded", globals.setupAcademyAdmin()),
    "expense-categories": () => noteArrival("expenseCategoriesUnloaded", globals.openExpenseCategoryEditor?.()),
  };
}

/** The look and the phone's tab bar are the shell's, and offline access is the device's; only their controls are here. */
export function mountLookPane(): void {
  globals.bindLookPane();
  globals.bindPreferenceControls();
  globals.applyRoleMobileNavigation();
  const entries = document.getElementById("lookOfflineEntries");
  const status = document.getElementById("lookOfflineAccessStatus");
  globalThis.TarkelOfflineAccess?.syncControl();
  globalThis.TarkelOfflineWorkset?.mountEntry(entries);
  globalThis.TarkelOfflineReads?.mountEntry(entries);
  if (entries && status) void globals.offerSavedSections(entries, status);
}
