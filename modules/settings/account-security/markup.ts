/*
 * Turns sessions, sign-ins and passkeys into rows of one common shape, and notices and failures
 * into their own blocks. The card functions choose title, details and action, and `rowHtml` lays
 * them out. `View` decides whether the person or the device leads. Clicks come back through the
 * data attributes written here: `data-revoke`, `data-passkey-del` and `data-sec-retry` carry the
 * id or list name that the pane's handlers receive.
 */
import type {
  PasskeyItem,
  SecurityLoginItem,
  SecuritySessionItem,
  SignInFacts,
} from "../../../contracts/account-security";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { deviceLabel } from "../../../lib/domain/device-label";
import { securityWhen } from "../../../lib/screen/security-when";
import { roleLabelShort } from "./labels";

/** An administrator's lists mix many people, so a row is named after its person; anybody else's after its device. */
export interface View {
  isAdmin: boolean;
}

/**
 * Callers may pass `false` or empty text among the details: they are dropped before joining, so no
 * separator stands beside a gap. `marks` is a piece of ready attributes and must begin with its
 * own space.
 */
function rowHtml(picture: Html, title: Html, details: readonly HtmlValue[], action?: Html, marks?: Html): Html {
  return html`<div class="security-row"${marks}>
    ${picture}
    <div class="security-text">
      <p class="security-title">${title}</p>
      <p class="caption">${dotted(details.filter(Boolean))}</p>
    </div>
    ${action}
  </div>`;
}

function titleOf({ display_name, username, user_agent }: SignInFacts, { isAdmin }: View): Html {
  const person = isAdmin && (display_name.trim() || (username && `@${username}`));
  return html`<strong>${person ? typed(person) : deviceLabel(user_agent)}</strong>`;
}

function deviceAndHandle({ display_name, username, user_agent }: SignInFacts, { isAdmin }: View): HtmlValue[] {
  // The handle is added just where a display name took the title; otherwise the title is already
  // the handle and would be repeated. Without administrator rights the device is the title, so
  // nothing is left to add.
  return isAdmin ? [deviceLabel(user_agent), display_name.trim() && username && typed(`@${username}`)] : [];
}

function securityAvatar({ has_avatar, user_id }: SignInFacts): Html {
  // Both the flag and the id are needed, so no request is made for a picture that is known to be
  // absent.
  const photo = has_avatar && user_id && `/api/security/avatar?uid=${encodeURIComponent(user_id)}`;
  // The icon is in the markup with or without a photo.
  return html`<span class="avatar">${icon("user-round")}${photo && html`<img src="${photo}" alt="" loading="lazy">`}</span>`;
}

export function securitySessionCard(row: SecuritySessionItem, view: View): Html {
  const title = html`${titleOf(row, view)}${row.current && html`<span class="chip tone-good">текущая</span>`}`;
  const role = view.isAdmin && roleLabelShort(row.role);
  const details = [...deviceAndHandle(row, view), role, `Активность: ${securityWhen(row.last_seen_at)}`, row.ip];
  // The current session has no `data-revoke`, so it cannot be ended from its own row.
  const action = row.current
    ? html`<span class="note">эта сессия</span>`
    : html`<button class="btn btn-sm" type="button" data-revoke="${row.session_id}">${icon("log-out")}Выйти</button>`;
  // One person may have several sessions, so an administrator's row is named with the device as
  // well.
  const name = rowName(titleOf(row, view), view.isAdmin && deviceLabel(row.user_agent));
  return rowHtml(securityAvatar(row), title, details, action, html` data-key="${row.session_id}"${name}`);
}

/**
 * A sign-in is history: its row has a status but no action, even while the session is active.
 */
export function loginRow(row: SecurityLoginItem, view: View): Html {
  const status = row.revoked
    ? html`<span class="chip">завершена</span>`
    : html`<span class="chip tone-good">активна</span>`;
  const details = [...deviceAndHandle(row, view), securityWhen(row.created_at), row.ip];
  return rowHtml(securityAvatar(row), html`${titleOf(row, view)}${status}`, details);
}

export function passkeyCard({ credential_id, label, created_at, last_used_at }: PasskeyItem): Html {
  // An empty `last_used_at` means the passkey has not signed anyone in yet.
  const lastUse = last_used_at ? `Последний вход: ${securityWhen(last_used_at)}` : "Ещё не использовался";
  return rowHtml(
    html`<span class="avatar">${icon("fingerprint")}</span>`,
    html`<strong>${label ? typed(label) : "Устройство"}</strong>`,
    [`Добавлено ${securityWhen(created_at)}`, lastUse],
    html`<button class="btn btn-sm" type="button" data-passkey-del="${credential_id}">Удалить</button>`,
  );
}

export function noticeHtml(text: string): Html {
  return html`<p class="empty">${text}</p>`;
}

/** `list` names what the button loads again. */
export function failureHtml(text: string, list: "sessions" | "logins" | "passkeys"): Html {
  // The alert role makes screen readers announce the failure when it is painted in.
  return html`<div class="empty" role="alert">
    ${icon("cloud-off")}<strong>${text}</strong>
    <button class="btn" type="button" data-sec-retry="${list}">${icon("refresh-cw")}Повторить</button>
  </div>`;
}
