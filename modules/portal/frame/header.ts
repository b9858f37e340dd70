/*
 * Fills the cabinet's header from the person being shown: greeting, city, logout label, avatar and
 * archive bar. A preview of someone else changes the wording of the logout and of the greeting
 * without a name. Everything is painted anew at each call, and nothing here watches for changes.
 */
import { actingProfile } from "../../../lib/acting-profile";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { avatarHue, firstNameOf } from "../../../lib/domain/people";
import { globals } from "../../../lib/globals";
import { asText } from "../../../lib/parse";
import { myUrl, portalCity, portalPerson } from "../cabinet";

const element = (id: string) => document.getElementById(id);

function renderPortalAvatar(name: string): void {
  const avatar = element("portalAvatar");
  if (!avatar) return;
  const { id, employee_id, has_avatar, avatar_version } = portalPerson();
  // Takes the first letter of at most two words, so "anna maria lee" gives AM. Spreading the word
  // keeps a character outside the basic plane whole.
  const initials = name.split(/\s+/, 2).map((word) => [...word][0] ?? "");
  const personId = asText(id ?? employee_id);
  // Only an explicit false rules the photo out; an unknown has_avatar still tries. The version is
  // part of the address, so a new photo gets a new one.
  const photo =
    personId && has_avatar !== false && myUrl("/api/my/avatar", { id: personId, v: asText(avatar_version || 0) });
  paint(avatar, html`${initials.join("").toUpperCase() || "T"}${photo && html`<img src="${photo}" alt="">`}`);
  avatar.title = name || "Профиль фотографа";
  avatar.style.setProperty("--hue", String(avatarHue(name)));
}

/** Call it after `portalEmployee` has changed. */
export function renderPortalHeader(): void {
  const isPreview = Boolean(globals.state.portalAs);
  const name = portalPerson().full_name?.trim() ?? "";
  const firstName = firstNameOf(name);
  const nameless = isPreview ? "Загрузка профиля…" : "Привет!";
  paintText(element("portalHello"), firstName ? `Привет, ${firstName}!` : nameless);
  paint(element("portalCity"), html`${portalCity().title}`);
  paintText(element("portalLogoutLabel"), isPreview ? "Выйти из просмотра" : "Выйти из всех");
  const logoutName = isPreview ? "Выйти из просмотра кабинета" : "Выйти из всех аккаунтов";
  element("portalLogout")?.setAttribute("aria-label", logoutName);
  renderPortalAvatar(name);
  const archived = element("portalArchivedBar");
  archived?.toggleAttribute("hidden", !actingProfile()?.city_archived);
  paintText(
    archived,
    "Твой город в архиве: новых смен здесь не будет. Заработанное выплатят. О переводе спроси руководителя.",
  );
}
