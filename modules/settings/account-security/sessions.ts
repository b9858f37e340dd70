import type { SecurityLoginItem, SecuritySessionItem, SignInFacts } from "../../../contracts/account-security";
import type { Reply } from "../../../contracts/reply";
import { whileDisabled } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { accepted } from "../../../lib/net/api";
import { asRecords, asText, errorMessage } from "../../../lib/parse";
import { app, ask } from "./bridge";
import { failureHtml, loginRow, noticeHtml, securitySessionCard, type View } from "./markup";

/** An older reply that arrives late would show an ended session as alive. */
const newestRead = { sessions: 0, logins: 0 };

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
  return { isAdmin: app().getState().profile?.is_admin === true };
}

function hintFor({ isAdmin }: View, { ownCitiesOnly }: Reply): string {
  if (!isAdmin) return "Устройства, на которых открыт твой аккаунт. «Выйти» завершит сессию.";
  return ownCitiesOnly === true
    ? "Твои сессии и сессии команды твоих городов. «Выйти» завершит выбранную сессию."
    : "Активные сессии всех пользователей. «Выйти» завершит выбранную сессию.";
}

/** Shows the loading and a failure itself. Answers nothing when a newer read has taken the list over. */
async function readList(
  list: "sessions" | "logins",
  host: Element,
  path: string,
): Promise<Reply | "failed" | undefined> {
  const ticket = ++newestRead[list];
  paint(host, app().skeletonHtml(3));
  try {
    const reply = accepted(await ask("GET", path), "Ошибка");
    return ticket === newestRead[list] ? reply : undefined;
  } catch (error) {
    if (ticket !== newestRead[list]) return undefined;
    paint(host, failureHtml(errorMessage(error, "Ошибка"), list));
    return "failed";
  }
}

export async function loadSecuritySessions(): Promise<void> {
  const { securitySessionsList: host, securitySessionsHint } = app().getElements();
  const reply = host && (await readList("sessions", host, "/api/security/sessions"));
  if (!reply) return;
  const rows = reply === "failed" ? [] : asRecords(reply.sessions).map(parseSession);
  app().getState().securitySessions = rows;
  updateRevokeAllButton(rows);
  if (reply === "failed") return;

  const view = viewOfCaller();
  paintText(securitySessionsHint, hintFor(view, reply));
  paint(
    host,
    rows.length ? html`${rows.map((row) => securitySessionCard(row, view))}` : noticeHtml("Нет активных сессий."),
  );
}

export async function loadSecurityLogins(): Promise<void> {
  const host = app().getElements().securityLoginsList;
  const reply = host && (await readList("logins", host, "/api/security/logins?limit=50"));
  if (!reply || reply === "failed") return;
  const rows = asRecords(reply.logins).map((row) => loginRow(parseLogin(row), viewOfCaller()));
  paint(host, rows.length ? html`${rows}` : noticeHtml("Нет записей."));
}

async function reloadLists(): Promise<void> {
  await Promise.all([loadSecuritySessions(), loadSecurityLogins()]);
}

async function endSession(sessionId: string): Promise<void> {
  const path = `/api/security/sessions/${encodeURIComponent(sessionId)}/revoke`;
  accepted(await ask("POST", path), "Не удалось завершить сессию");
}

export async function revokeSession(sessionId: string, button?: HTMLElement): Promise<void> {
  if (!sessionId) return;
  try {
    await whileDisabled([button], () => endSession(sessionId));
  } catch (error) {
    return app().showToast(errorMessage(error, "Не удалось завершить сессию"), "error");
  }
  app().showToast("Сессия завершена");
  await reloadLists();
}

/** Never this page's session, and never another person's that an administrator merely sees. */
export function revocableOwnSessions(rows: readonly SecuritySessionItem[]): SecuritySessionItem[] {
  const ownId = asText(app().getState().profile?.id);
  return rows.filter(({ current, user_id }) => !current && (!ownId || !user_id || user_id === ownId));
}

export function updateRevokeAllButton(rows: readonly SecuritySessionItem[]): void {
  app().getElements().revokeAllButton?.toggleAttribute("hidden", !revocableOwnSessions(rows).length);
}

async function endOneByOne(targets: readonly SecuritySessionItem[]): Promise<number> {
  let ended = 0;
  for (const { session_id } of targets) {
    const [outcome] = await Promise.allSettled([endSession(session_id)]);
    if (outcome.status === "fulfilled") ended += 1;
  }
  return ended;
}

export async function revokeAllSessions(): Promise<void> {
  const targets = revocableOwnSessions(app().getState().securitySessions ?? []);
  if (!targets.length) return;
  if (!(await app().askConfirm(`Завершить остальные сессии (${targets.length})? Текущая останется активной.`))) return;
  const ended = await whileDisabled([app().getElements().revokeAllButton], () => endOneByOne(targets));
  app().showToast(ended ? `Завершено сессий: ${ended}` : "Не удалось завершить сессии");
  await reloadLists();
}
