import type { SecurityLoginItem, SecuritySessionItem, SignInFacts } from "../../../contracts/account-security";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { whileDisabled } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { asRecords, asText } from "../../../lib/parse";
import { type Command, createCommand } from "../../../lib/screen/command";
import { type Outcome, report } from "../../../lib/screen/outcome";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead, type Read } from "../../../lib/screen/read";
import type { ReadStatus } from "../../../lib/screen/read-notice";
import { keepSecurityGround } from "../offline-ground";
import { app } from "./bridge";
import { failureHtml, loginRow, noticeHtml, securitySessionCard, type View } from "./markup";

let sessions: Read<unknown>;
let logins: Read<unknown>;
let revoke: Command;
let shownSessions: SecuritySessionItem[] = [];

function parseFacts(row: Record<string, unknown>): SignInFacts {
  return {
    user_id: asText(row.user_id),
    has_avatar: Boolean(row.has_avatar),
    display_name: asText(row.display_name),
    username: asText(row.username),
    user_agent: asText(row.user_agent),
    ip: asText(row.ip),
  };
}

function parseSession(row: Record<string, unknown>): SecuritySessionItem {
  return {
    ...parseFacts(row),
    session_id: asText(row.session_id),
    current: Boolean(row.current),
    role: asText(row.role),
    last_seen_at: asText(row.last_seen_at),
  };
}

function parseLogin(row: Record<string, unknown>): SecurityLoginItem {
  return { ...parseFacts(row), revoked: Boolean(row.revoked), created_at: asText(row.created_at) };
}

function viewOfCaller(): View {
  return { isAdmin: app().host.state.profile?.is_admin === true };
}

function hintFor({ isAdmin }: View, { ownCitiesOnly }: Reply): string {
  if (!isAdmin) return "Устройства, на которых открыт твой аккаунт. «Выйти» завершит сессию.";
  return ownCitiesOnly === true
    ? "Твои сессии и сессии команды твоих городов. «Выйти» завершит выбранную сессию."
    : "Активные сессии всех пользователей. «Выйти» завершит выбранную сессию.";
}

/** No earlier list stays: it could show an ended session as alive. */
function showStatus(element: Element | undefined, { loading, failure }: ReadStatus, list: "sessions" | "logins"): void {
  if (loading) paint(element, skeletonHtml(3));
  else if (failure) paint(element, failureHtml(failure.message, list));
}

function keepSessions(rows: SecuritySessionItem[]): void {
  shownSessions = rows;
  updateRevokeAllButton(rows);
}

function showSessions(rows: SecuritySessionItem[], hint: string): void {
  const { securitySessionsList, securitySessionsHint } = app().getElements();
  const cards = rows.map((row) => securitySessionCard(row, viewOfCaller()));
  keepSessions(rows);
  paintText(securitySessionsHint, hint);
  paint(securitySessionsList, cards.length ? html`${cards}` : noticeHtml("Нет активных сессий."));
}

function showLogins(logins: SecurityLoginItem[]): void {
  const rows = logins.map((login) => loginRow(login, viewOfCaller()));
  paint(app().getElements().securityLoginsList, rows.length ? html`${rows}` : noticeHtml("Нет записей."));
}

export function bindSessions(host: Host): void {
  revoke = createCommand(host, { keyField: false, failure: "Не удалось завершить сессию" });
  sessions = createRead(host, {
    url: () => "/api/security/sessions",
    parse: (reply) => ({ rows: asRecords(reply.sessions).map(parseSession), hint: hintFor(viewOfCaller(), reply) }),
    paint(data) {
      if (!data) return;
      showSessions(data.rows, data.hint);
      keepSecurityGround(
        host,
        revocableOwnSessions(data.rows).map(({ session_id }) => session_id),
      );
    },
    failure: "Ошибка",
    onStatus(status) {
      if (status.failure) keepSessions([]);
      showStatus(app().getElements().securitySessionsList, status, "sessions");
    },
  });
  logins = createRead(host, {
    url: () => "/api/security/logins?limit=50",
    parse: (reply) => asRecords(reply.logins).map(parseLogin),
    paint: (rows) => rows && showLogins(rows),
    failure: "Ошибка",
    onStatus: (status) => showStatus(app().getElements().securityLoginsList, status, "logins"),
  });
}

export async function loadSecuritySessions(): Promise<void> {
  await sessions.reload();
}

export async function loadSecurityLogins(): Promise<void> {
  await logins.reload();
}

async function reloadLists(): Promise<void> {
  await Promise.all([loadSecuritySessions(), loadSecurityLogins()]);
}

function endSession(sessionId: string): Promise<Outcome> {
  return revoke.send({ path: `/api/security/sessions/${encodeURIComponent(sessionId)}/revoke` });
}

export async function revokeSession(sessionId: string, button?: HTMLElement): Promise<void> {
  const { host } = app();
  if (!sessionId || !report(host, await whileDisabled([button], () => endSession(sessionId)))) return;
  host.toast("Сессия завершена");
  await reloadLists();
}

/** Never this page's session, and never another person's that an administrator merely sees. */
export function revocableOwnSessions(rows: readonly SecuritySessionItem[]): SecuritySessionItem[] {
  const ownId = asText(app().host.state.profile?.id);
  return rows.filter(({ current, user_id }) => !current && (!ownId || !user_id || user_id === ownId));
}

export function updateRevokeAllButton(rows: readonly SecuritySessionItem[]): void {
  app().getElements().revokeAllButton?.toggleAttribute("hidden", !revocableOwnSessions(rows).length);
}

async function endOneByOne(targets: readonly SecuritySessionItem[]): Promise<number> {
  let ended = 0;
  for (const { session_id } of targets) {
    if ((await endSession(session_id)).kind === "accepted") ended += 1;
  }
  return ended;
}

export async function revokeAllSessions(): Promise<void> {
  const targets = revocableOwnSessions(shownSessions);
  if (!targets.length) return;
  if (!(await app().host.confirm(`Завершить остальные сессии (${targets.length})? Текущая останется активной.`)))
    return;
  const ended = await whileDisabled([app().getElements().revokeAllButton], () => endOneByOne(targets));
  app().host.toast(ended ? `Завершено сессий: ${ended}` : "Не удалось завершить сессии");
  await reloadLists();
}
