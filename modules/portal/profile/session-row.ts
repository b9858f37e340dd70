import type { Html } from "../../../contracts/html";
import type { OwnSession } from "../../../contracts/portal-profile";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { parseTimestamp } from "../../../lib/domain/dates";
import { serverNow } from "../../../lib/net/server-clock";
import { securityWhen } from "../../../lib/screen/security-when";

// In both tables the order matters: Android also names Linux, an iPhone Mac OS, Edge Chrome, and Chrome Safari.
const DEVICES = [
  [/iphone|ipad/i, "iPhone / iPad"],
  [/android/i, "Android"],
  [/windows/i, "Windows"],
  [/macintosh|mac os/i, "Mac"],
  [/linux/i, "Linux"],
] as const;

const BROWSERS = [
  [/edg\//i, "Edge"],
  [/firefox\//i, "Firefox"],
  [/chrome\//i, "Chrome"],
  [/safari\//i, "Safari"],
] as const;

function securityDeviceLabel(userAgent: string): string {
  const named = (table: typeof DEVICES | typeof BROWSERS) => table.find(([sign]) => sign.test(userAgent))?.[1];
  return `${named(DEVICES) ?? "Устройство"} · ${named(BROWSERS) ?? "браузер"}`;
}

function isActive({ revoked, expires_at }: OwnSession): boolean {
  return !revoked && (parseTimestamp(expires_at)?.getTime() ?? Infinity) > serverNow();
}

function stateText(row: OwnSession): string {
  if (row.current) return "текущая";
  if (isActive(row)) return "активна";
  return row.revoked ? "завершена" : "истекла";
}

export function sessionRowHtml(row: OwnSession, mayEnd: boolean): Html {
  const end =
    mayEnd &&
    !row.current &&
    isActive(row) &&
    html`<button class="btn btn-quiet btn-icon" type="button" data-session-revoke="${row.session_id}" aria-label="Завершить сессию">${icon("log-out")}</button>`;
  const name = rowName(securityDeviceLabel(row.user_agent), securityWhen(row.created_at));
  return html`<div class="own-session" data-key="${row.session_id}"${name} aria-current="${String(row.current)}">
    ${/android|iphone|ipad/i.test(row.user_agent) ? icon("smartphone") : icon("monitor")}
    <p>
      <b>${securityDeviceLabel(row.user_agent)}</b>
      <span class="note">${securityWhen(row.created_at)} · <span>${row.ip || "IP не определён"}</span></span>
    </p>
    <span class="chip ${isActive(row) ? "tone-good" : ""}">${stateText(row)}</span>${end}
  </div>`;
}
