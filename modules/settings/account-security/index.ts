import { closest } from "../../../lib/dom/dom";
import { deviceLabel } from "../../../lib/domain/device-label";
import { publish } from "../../../lib/publish";
import { securityWhen } from "../../../lib/screen/security-when";
import { app, type SecurityBridge, useBridge } from "./bridge";
import { roleLabelShort } from "./labels";
import { securityAvatar, securitySessionCard } from "./markup";
import { addPasskey, bindPasskeys, deletePasskey, loadPasskeys } from "./passkeys";
import {
  bindSessions,
  loadSecurityLogins,
  loadSecuritySessions,
  revocableOwnSessions,
  revokeAllSessions,
  revokeSession,
  updateRevokeAllButton,
} from "./sessions";

let eventsAreBound = false;

function switchSecurityTab(name: string): void {
  const section = document.querySelector('[data-settings-panel="security"]');
  if (!section) return;
  for (const tab of section.querySelectorAll<HTMLElement>("[data-sec-tab]")) {
    tab.classList.toggle("is-active", tab.dataset.secTab === name);
    tab.setAttribute("aria-pressed", String(tab.dataset.secTab === name));
  }
  for (const panel of section.querySelectorAll<HTMLElement>("[data-sec-panel]")) {
    panel.hidden = panel.dataset.secPanel !== name;
  }
  if (name === "passkeys") loadPasskeys();
}

function openSecurityDialog(tab = "sessions"): void {
  switchSecurityTab(tab);
  app().openProfileDialog("security");
}

const CLICKS: Readonly<Record<string, (control: HTMLElement) => unknown>> = {
  "[data-sec-tab]": ({ dataset }) => switchSecurityTab(dataset.secTab ?? ""),
  "#passkeyAddBtn": addPasskey,
  "[data-passkey-del]": ({ dataset }) => deletePasskey(dataset.passkeyDel ?? ""),
  "[data-revoke]": (button) => revokeSession(button.dataset.revoke ?? "", button),
  '[data-sec-retry="sessions"]': loadSecuritySessions,
  '[data-sec-retry="logins"]': loadSecurityLogins,
  '[data-sec-retry="passkeys"]': loadPasskeys,
};

function handleClick(event: Event): void {
  for (const [selector, action] of Object.entries(CLICKS)) {
    const control = closest(event, `[data-settings-panel="security"] ${selector}`);
    if (control) return void action(control);
  }
}

function bindAccountSecurityEvents(): void {
  if (eventsAreBound) return;
  const { revokeAllButton } = app().getElements();
  const root = document.getElementById("settingsPage") ?? document.getElementById("profileDialog");
  if (!revokeAllButton && !root) return;
  eventsAreBound = true;
  revokeAllButton?.addEventListener("click", revokeAllSessions);
  root?.addEventListener("click", handleClick);
}

const operations = {
  bindAccountSecurityEvents,
  openSecurityDialog,
  switchSecurityTab,
  loadPasskeys,
  addPasskey,
  deletePasskey,
  deviceLabel,
  securityWhen,
  roleLabelShort,
  loadSecuritySessions,
  securityAvatar,
  securitySessionCard,
  loadSecurityLogins,
  revokeSession,
  revocableOwnSessions,
  updateRevokeAllButton,
  revokeAllSessions,
};

function bind(bridge: SecurityBridge): typeof operations {
  useBridge(bridge);
  bindSessions(bridge.host);
  bindPasskeys(bridge.host);
  return accountSecurity;
}

export const accountSecurity = publish("TarkelAccountSecurity", { bind, ...operations });

declare global {
  var TarkelAccountSecurity: typeof accountSecurity | undefined;
}
