/*
 * Builds the markup of the account switcher as strings of HTML, without touching the page. Two
 * fixed shells, one for a profile section and one for a popover, hold an empty list and end in the
 * same link and status line. The rows for those lists come from `accountsHtml`, which is called
 * again on each repaint. The rows' buttons carry the account's key in data attributes, and the
 * click handling finds its work by these.
 */
import type { AccountSwitchItem } from "../../contracts/device-accounts";
import type { Html } from "../../contracts/html";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { avatarHue } from "../../lib/domain/people";

/**
 * A role that is not a key here is shown by `accountMeta` as «Аккаунт».
 */
const ROLE_LABELS = new Map([
  ["admin", "Главадмин"],
  ["manager", "Руководитель"],
  ["employee", "Фотограф"],
]);

type Named = Partial<Pick<AccountSwitchItem, "fullName" | "username">>;

const withoutAt = (text = "") => text.replace(/^@+/, "").trim();

/**
 * An empty full name gives way to the username. The result is never empty, so labels and questions
 * have a name to show.
 */
export function accountName({ fullName, username }: Named): string {
  return (fullName || username || "").trim() || "Аккаунт";
}

export function accountMeta({ role = "", username, city = "" }: Partial<AccountSwitchItem>): string {
  const handle = withoutAt(username);
  return [ROLE_LABELS.get(role) ?? "Аккаунт", handle && `@${handle}`, city.trim()].filter(Boolean).join(" · ");
}

export function initials(name: string): string {
  // At most two words count: «Анна Мария Петрова» gives «АМ». Spreading a word takes its first
  // whole code point, so an emoji is not cut in half.
  const words = withoutAt(name).split(/\s+/, 2);
  return (
    words
      .map((word) => [...word][0] ?? "")
      .join("")
      .toUpperCase() || "··"
  );
}

/**
 * The current account's main button is disabled at all times, but its removal button only while an
 * action runs.
 */
function accountRowHtml(account: AccountSwitchItem, busy: boolean): Html {
  const { key, active, avatarUrl } = account;
  const name = accountName(account);
  const label = active ? `${name} — текущий аккаунт` : `Переключиться на ${name}`;
  // The photo sits beside the initials in one avatar, so they remain when a broken image is taken
  // out.
  const photo = avatarUrl && html`<img src="${avatarUrl}" alt="" loading="lazy" decoding="async">`;
  return html`<li class="account-row">
    <button type="button" class="menu-item account-choice" aria-label="${label}" data-account-switch="${key}"
      data-active="${active ? "1" : "0"}" ${(active || busy) && html`disabled`}>
      <span class="avatar" style="--hue:${avatarHue(name)}" aria-hidden="true" data-i18n-skip><span>${initials(name)}</span>${photo}</span>
      <span class="account-text"><strong>${typed(name)}</strong><span>${accountMeta(account)}</span></span>
      ${active && html`<span class="menu-check" title="Текущий аккаунт">${icon("check")}</span>`}
    </button>
    <button type="button" class="btn btn-quiet btn-icon" aria-label="${`Убрать аккаунт ${name} с этого устройства`}"
      title="Убрать с этого устройства" data-account-forget="${key}" data-account-name="${name}" ${busy && html`disabled`}>${icon("x")}</button>
  </li>`;
}

export function accountsHtml(items: readonly AccountSwitchItem[], busy: boolean): Html {
  return html`${items.map((account) => accountRowHtml(account, busy))}`;
}

/**
 * Must stand above the two shells, which read it as the module loads.
 */
const ADD = html`<a class="menu-item account-switcher-add" href="/login?add=1">${icon("user-plus")}<span>Добавить аккаунт</span></a>
  <p class="account-status" role="status" data-account-switcher-status></p>`;

/** What the containers of the page hold; their lists are filled apart, so that a repaint moves no focus elsewhere. */
export const PROFILE_SECTION = html`<p class="account-title">${icon("users")}<span>Аккаунты</span></p>
  <ul data-account-switcher-list></ul>${ADD}`;

/**
 * Starts closed: `hidden` and `aria-expanded` are later changed together by the switcher.
 */
export const PORTAL_POPOVER = html`<button type="button" class="nav-item" aria-haspopup="true" aria-expanded="false"
    data-account-switcher-toggle>${icon("users")}<span>Сменить аккаунт</span></button>
  <div class="menu account-popover" role="group" aria-label="Аккаунты на этом устройстве" hidden data-account-switcher-popover>
    <p class="account-title"><span>Аккаунты на этом устройстве</span></p>
    <ul data-account-switcher-list></ul>${ADD}
  </div>`;
