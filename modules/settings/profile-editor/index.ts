import { setMenuOpen } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { publish, requireBridge } from "../../../lib/publish";
import { bindPastedPictures, chooseInto } from "../../../lib/screen/files/intake";
import { keepProfileGround } from "../offline-ground";
import type { ProfileBridge } from "./bridge";
import { renderProfileChip, renderProfileCities } from "./identity";
import { createPersonalForm } from "./personal-form";
import { renderRouteCard } from "./route-card";
import { bindSignInForm, LOGIN_WRITE, PASSWORD_WRITE, showLogin } from "./sign-in-forms";

let bridge: ProfileBridge;
let personal: ReturnType<typeof createPersonalForm>;
let wired = false;

function bind(next: ProfileBridge): void {
  bridge = requireBridge("TarkelProfileEditor", next);
  personal = createPersonalForm(bridge);
}

function bindProfileEditorEvents(): void {
  const { loginForm, passwordForm, avatarInput, avatarPickButton, avatarRemoveButton } = bridge.getElements();
  if (wired || !loginForm || !passwordForm) return;
  wired = true;
  avatarInput?.addEventListener("change", () => personal.takeChosenPhoto(avatarInput));
  const { profileDialog } = findElements({ profileDialog: "element" });
  bindPastedPictures(bridge.host, profileDialog, { take: (pictures) => chooseInto(avatarInput, pictures) });
  avatarPickButton?.addEventListener("click", () => avatarInput?.click());
  avatarRemoveButton?.addEventListener("click", personal.removeAvatar);
  bindSignInForm(bridge, loginForm, LOGIN_WRITE);
  bindSignInForm(bridge, passwordForm, PASSWORD_WRITE);
}

function showProfileForm(): void {
  bindProfileEditorEvents();
  personal.show();
  showLogin(bridge);
  renderRouteCard();
  keepProfileGround(bridge.host);
}

function openProfileDialog(tab = "profile"): void {
  setMenuOpen("profileMenu", "profileButton", false);
  showProfileForm();
  bridge.switchSettingsTab(tab);
}

export const profileEditor = publish("TarkelProfileEditor", {
  bind,
  bindProfileEditorEvents,
  showProfileForm,
  openProfileDialog,
  renderProfileChip: () => renderProfileChip(bridge),
  renderProfileCities: () => renderProfileCities(bridge),
  renderAvatarPreview: () => personal.renderAvatarPreview(),
});

declare global {
  var TarkelProfileEditor: typeof profileEditor | undefined;
}
