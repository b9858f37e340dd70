import { setMenuOpen } from "../../../lib/dom/dom";
import { togglePassword } from "../../../lib/dom/password-field";
import { publish, requireBridge } from "../../../lib/publish";
import { showProblem } from "../settings-form";
import type { ProfileBridge } from "./bridge";
import { renderProfileChip, renderProfileCities } from "./identity";
import { createPersonalForm } from "./personal-form";
import { clearSignInForm, LOGIN_WRITE, PASSWORD_WRITE, showLogin, submitSignIn } from "./sign-in-forms";

let bridge: ProfileBridge;
let personal: ReturnType<typeof createPersonalForm>;
let wired = false;

function bind(next: ProfileBridge): void {
  bridge = requireBridge("TarkelProfileEditor", next);
  personal = createPersonalForm(bridge);
}

function bindProfileEditorEvents(): void {
  const { profileForm, loginForm, passwordForm, avatarInput, avatarPickButton, avatarRemoveButton } =
    bridge.getElements();
  if (wired || !profileForm || !loginForm || !passwordForm) return;
  wired = true;
  profileForm.addEventListener("submit", personal.submitProfile);
  profileForm.addEventListener("input", () => showProblem(profileForm));
  avatarInput?.addEventListener("change", personal.handleAvatarFile);
  avatarPickButton?.addEventListener("click", () => avatarInput?.click());
  avatarRemoveButton?.addEventListener("click", personal.removeAvatar);

  for (const [form, write] of [
    [loginForm, LOGIN_WRITE],
    [passwordForm, PASSWORD_WRITE],
  ] as const) {
    form.addEventListener("submit", (event) => {
      event.preventDefault();
      void submitSignIn(bridge, form, write);
    });
    form.addEventListener("input", () => showProblem(form));
    form.addEventListener("click", togglePassword);
    // A typed password does not wait in the page for the next person at a shared laptop.
    addEventListener("hashchange", () => clearSignInForm(form));
  }
}

function showProfileForm(): void {
  bindProfileEditorEvents();
  personal.show();
  showLogin(bridge);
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
  handleAvatarFile: (event: { target: unknown }) => personal.handleAvatarFile(event),
  submitProfile: (event?: Event) => personal.submitProfile(event),
});

declare global {
  var TarkelProfileEditor: typeof profileEditor | undefined;
}
