// The signed-in person, as the sidebar and the profile form show them.
import type { SignedInProfile } from "../../contracts/profile";
import { html } from "../dom/html";
import { paint } from "../dom/paint";
import { avatarHue, initialsOf } from "../domain/people";
import { withQuery } from "../net/api";

/**
 * An empty name counts as missing: the full name comes first, then the username with «@», then a
 * fixed text, so the result is never empty.
 */
export function displayName(profile: SignedInProfile | null): string {
  return profile?.full_name || (profile?.username ? `@${profile.username}` : "Tarkel Operations");
}

/**
 * The version is part of the address, so a changed photo is not served from the cache under the
 * old one.
 */
export function storedPhoto(profile: SignedInProfile | null): string | null {
  return profile?.avatar_version ? withQuery("/api/profile/avatar", { v: profile.avatar_version }) : null;
}

/**
 * The photo is the caller's choice, not read from the profile; with null only the initials are
 * painted.
 */
export function paintAvatar(
  profile: SignedInProfile | null,
  avatar: HTMLElement | undefined,
  photo: string | null,
): void {
  const name = displayName(profile);
  avatar?.style.setProperty("--hue", String(avatarHue(name)));
  paint(avatar, html`${initialsOf(name)}${photo && html`<img src="${photo}" alt="">`}`);
}
