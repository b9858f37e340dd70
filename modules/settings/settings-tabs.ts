import type { Bridge } from "../../contracts/bridge";
import { warnOnFailure } from "../../lib/async";
import { closest } from "../../lib/dom/dom";
import { globals } from "../../lib/globals";
import { publish, requireBridge } from "../../lib/publish";
import { readStored, writeStored } from "../../lib/storage";
import { arrangeTabs } from "./tab-groups";

interface TabsBridge extends Bridge<"getState" | "frontendApiFunction"> {
  /** False while the access pane has a write under way. */
  releaseAccessPane(): boolean;
  /** For a pane that another area brings; it calls back when the pane has come. */
  bringPane(tab: string, show: () => void): void;
}

const REMEMBERED_TAB_KEY = "tk:settings-tab";
const PENDING_TAB = "data-pending-settings-tab";

/** What each opening of a tab calls: a module's global, then its operations. A missing module is passed over. */
const SECTION_LOADS: Readonly<Record<string, readonly [module: string, ...operations: string[]]>> = {
  profile: ["TarkelProfileEditor", "showProfileForm"],
  security: ["TarkelAccountSecurity", "loadSecuritySessions", "loadSecurityLogins"],
  look: ["TarkelAppearancePreferences", "setupPreferences"],
  users: ["TarkelAccessAdmin", "loadUserGrants"],
};

let bridge: TabsBridge;
let wiredPage: HTMLElement | undefined;
/** The remembered tab while its button is hidden: whether the person has it may be known only after a read. */
let awaitedTab = "";

function bind(next: TabsBridge): void {
  bridge = requireBridge("TarkelSettingsTabs", next);
}

function openableTabs(page: HTMLElement): HTMLElement[] {
  return [...page.querySelectorAll<HTMLElement>(".settings-tab:not([hidden], :disabled)")];
}

function tabNamed(page: HTMLElement, name: string): HTMLElement | undefined {
  return openableTabs(page).find(({ dataset }) => dataset.pageTab === name);
}

function activeTab(page: HTMLElement): string {
  return page.querySelector<HTMLElement>(".settings-tab.is-active")?.dataset.pageTab ?? "";
}

/** Of a pane whose content comes when it is first opened: the note says so when it did not. */
async function noteArrival(noteId: string, opening: Promise<unknown> | undefined): Promise<void> {
  const hasArrived = (await opening) !== undefined;
  document.getElementById(noteId)?.toggleAttribute("hidden", hasArrived);
}

function loadSettingsSection(tab: string): void {
  if (tab === "expense-categories") {
    void noteArrival("expenseCategoriesUnloaded", globals.openExpenseCategoryEditor?.());
  }
  if (tab === "academy") void noteArrival("academyUnloaded", globals.setupAcademyAdmin());
  if (tab === "general") {
    void noteArrival("notifSettingsUnloaded", globals.loadNotifPrefs());
    void globals.initNotifRoleDefaults();
  }
  if (tab === "about") void noteArrival("aboutUnloaded", globals.renderAboutPane());
  if (tab === "achievements") globals.loadRoleAchievements();
  if (tab === "reminders") void globals.loadReminders();
  if (tab === "users") void globals.loadAccessDelegations();
  const [module = "", ...operations] = SECTION_LOADS[tab] ?? [];
  for (const name of operations) {
    warnOnFailure(`[settings-tabs] ${name} failed`, () => bridge.frontendApiFunction(module, name)?.());
  }
}

function showPane(page: HTMLElement, name: string): void {
  for (const pane of page.querySelectorAll<HTMLElement>("[data-settings-pane]")) {
    pane.hidden = pane.dataset.settingsPane !== name;
  }
}

function showTab(page: HTMLElement, button: HTMLElement): void {
  const name = button.dataset.pageTab ?? "";
  for (const tab of page.querySelectorAll<HTMLElement>(".settings-tab")) {
    tab.setAttribute("aria-selected", String(tab.classList.toggle("is-active", tab === button)));
    tab.tabIndex = tab === button ? 0 : -1;
  }
  arrangeTabs(page, openableTabs(page));
  showPane(page, name);
  // Only sideways: `scrollIntoView` would also undo the page's restored scroll position. With the frame, or the whole page
  // would be laid out twice.
  requestAnimationFrame(() => {
    const strip = button.parentElement;
    strip?.scrollTo({ left: button.offsetLeft - (strip.clientWidth - button.offsetWidth) / 2 });
  });
  bridge.bringPane(name, () => showPane(page, name));
  loadSettingsSection(name);
}

function activateSettingsTab(page: HTMLElement, button: HTMLElement | undefined): boolean {
  const name = button?.dataset.pageTab;
  if (!button || !name || !openableTabs(page).includes(button)) return false;
  if (activeTab(page) === "users" && name !== "users" && !bridge.releaseAccessPane()) return false;
  awaitedTab = "";
  writeStored(REMEMBERED_TAB_KEY, name);
  showTab(page, button);
  return true;
}

/** The first tab stands in for one that is not shown, and is not remembered in its place. */
function restoreTab(page: HTMLElement, name: string): void {
  if (activateSettingsTab(page, tabNamed(page, name))) return;
  awaitedTab = name;
  const [first] = openableTabs(page);
  if (first && !tabNamed(page, activeTab(page))) showTab(page, first);
}

function wire(page: HTMLElement): void {
  page.addEventListener("click", (event) => {
    const group = closest(event, "[data-settings-group]")?.dataset.settingsGroup;
    const first = group && openableTabs(page).find((tab) => tab.dataset.group === group);
    activateSettingsTab(page, first || closest(event, ".settings-tab") || undefined);
  });
  const rights = new MutationObserver(() => {
    if (awaitedTab || !tabNamed(page, activeTab(page))) restoreTab(page, awaitedTab || activeTab(page));
    arrangeTabs(page, openableTabs(page));
  });
  const strip = page.querySelector(".settings-tab")?.parentElement;
  // The counts are in the tabs.
  if (strip) rights.observe(strip, { subtree: true, childList: true, attributeFilter: ["hidden", "disabled"] });
}

function setupSettingsTabs(): void {
  const page = document.getElementById("settingsPage");
  if (!page) return;
  if (wiredPage !== page) wire(page);
  wiredPage = page;
  const asked = page.getAttribute(PENDING_TAB);
  page.removeAttribute(PENDING_TAB);
  restoreTab(page, asked || awaitedTab || activeTab(page) || readStored(REMEMBERED_TAB_KEY) || "profile");
}

function openSettingsSection(section = "profile"): boolean {
  const page = document.getElementById("settingsPage");
  if (!page) return false;
  if (bridge.getState().route === "settings" && location.hash.startsWith("#settings")) {
    page.removeAttribute(PENDING_TAB);
    return activateSettingsTab(page, tabNamed(page, section));
  }
  page.setAttribute(PENDING_TAB, section);
  location.hash = "settings";
  return true;
}

export const settingsTabs = publish("TarkelSettingsTabs", {
  bind,
  activeTab,
  setupSettingsTabs,
  activateSettingsTab,
  loadSettingsSection,
  openSettingsSection,
});

declare global {
  var TarkelSettingsTabs: typeof settingsTabs | undefined;
}
