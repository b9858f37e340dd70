// Where the signed-in person is shown: the sidebar's footer and the head of the profile form.
import type { SignedInProfile } from "../../../contracts/profile";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { accountRoleOf, ROLE_LABELS } from "../../../lib/domain/account-roles";
import { cityDot } from "../../../lib/domain/city";
import { avatarHue } from "../../../lib/domain/people";
import { withQuery } from "../../../lib/net/api";
import { DEFAULT_CITY } from "../../../lib/settings";
import type { ProfileBridge } from "./bridge";

function displayName(profile: SignedInProfile | null): string {
  return profile?.full_name || (profile?.username ? `@${profile.username}` : "Tarkel Operations");
}

export function storedPhoto(profile: SignedInProfile | null): string | null {
  return profile?.avatar_version ? withQuery("/api/profile/avatar", { v: profile.avatar_version }) : null;
}

/** The initials stay under the photo, so they show where it cannot be loaded. */
export function paintAvatar(bridge: ProfileBridge, avatar: HTMLElement | undefined, photo: string | null): void {
  const name = displayName(bridge.getState().profile);
  avatar?.style.setProperty("--hue", String(avatarHue(name)));
  if (!paint(avatar, html`<span>${bridge.initialsOf(name)}</span>${photo && html`<img src="${photo}" alt="">`}`))
    return;
  const picture = avatar?.querySelector("img");
  picture?.addEventListener("error", () => picture.remove());
}

export function updateSidebarUser(bridge: ProfileBridge): void {
  const { profile, summaryCity, cities } = bridge.getState();
  const { sidebarUserAvatar, sidebarUserName, sidebarUserCity } = bridge.getElements();
  const code = summaryCity || cities[0]?.code || DEFAULT_CITY.code;
  paintAvatar(bridge, sidebarUserAvatar, storedPhoto(profile));
  paintText(sidebarUserName, displayName(profile));
  paint(sidebarUserCity, html`${cityDot(code)}${bridge.currentCityTitle()}`);
  renderProfileCities(bridge);
}

export function renderProfileChip(bridge: ProfileBridge): void {
  const { profile } = bridge.getState();
  const label = profile ? ROLE_LABELS[accountRoleOf(profile)] : "";
  paint(bridge.getElements().profileRole, html`<span class="chip ${bridge.roleLabelTone(label)}">${label}</span>`);
}

export function renderProfileCities(bridge: ProfileBridge): void {
  const { profile, cities } = bridge.getState();
  const chips = cities.map(
    ({ code }) => html`<span class="chip" data-i18n-skip>${cityDot(code)}${bridge.cityTitleOf(code)}</span>`,
  );
  paint(
    bridge.getElements().profileCities,
    profile?.can_view_all ? html`<span class="chip">Все города</span>` : html`${chips}`,
  );
}
