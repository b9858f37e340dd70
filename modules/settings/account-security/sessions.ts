/*
 * Reads the open sessions and the latest logins, paints both lists and ends sessions on request.
 * Each reply is first turned into typed rows, and painting the sessions also settles which of them
 * the button for all the others may end. That selection is one variable shared by painting, status
 * handling and the bulk action, so it is as fresh as the last read. The bulk action reloads both
 * lists whatever came of it, while a single ending does so only after success. The caller gets the
 * loaders and the single ending; the bulk button is wired here.
 */
import type { SecurityLoginItem, SecuritySessionItem, SignInFacts } from "../../../contracts/account-security";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { whileDisabled } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { RECORD } from "../../../lib/dom/row-name";
import { asRecords, asText } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { report } from "../../../lib/screen/outcome";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import type { ReadStatus } from "../../../lib/screen/read-notice";
import { keepSecurityGround } from "../offline-ground";
import { failureHtml, loginRow, noticeHtml, securitySessionCard, type View } from "./markup";

/**
 * The part that session rows and login rows have in common. A missing flag becomes false, as
 * Boolean(undefined) is false.
 */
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

/**
 * An administrator gets the wording about cities only when the reply carries exactly true; an
 * absent flag gives the wording about all users.
 */
function hintFor({ isAdmin }: View, { ownCitiesOnly }: Reply): string {
  if (!isAdmin) return "Устройства, на которых открыт твой аккаунт. «Выйти» завершит сессию.";
  return ownCitiesOnly === true
    ? "Твои сессии и сессии команды твоих городов. «Выйти» завершит выбранную сессию."
    : "Активные сессии всех пользователей. «Выйти» завершит выбранную сессию.";
}

/** Sessions stay while they are read again, for whoever ends several. After a failure none does: it could have ended. */
function showStatus(element: Element | undefined, { loading, failure }: ReadStatus, list: "sessions" | "logins"): void {
  // The skeleton is for a list without any record, as at the first load. With rows on the page
  // neither branch runs during a reload, so they stay until the new ones are painted.
  if (loading && !element?.querySelector(RECORD)) paint(element, skeletonHtml(3));
  else if (!loading && failure) paint(element, failureHtml(failure.message, list));
}

export function createSessions(host: Host) {
  const { securitySessionsList, securitySessionsHint, securityLoginsList, revokeAllButton } = findElements({
    securitySessionsList: "element",
    securitySessionsHint: "element",
    securityLoginsList: "element",
    revokeAllButton: "button",
  });
  // Fixed at creation: the cards, the login rows and the hint go by this value, whereas keepOthers
  // looks the profile up at each paint.
  const view: View = { isAdmin: host.state.profile?.is_admin === true };
  const revoke = createCommand(host, { keyField: false, failure: "Не удалось завершить сессию" });
  // What the bulk button may end. It is replaced as a whole, not changed in place, so a loop
  // already running over the old array is not disturbed.
  let others: SecuritySessionItem[] = [];

  /** Never this page's session, and never another person's that an administrator merely sees. */
  function keepOthers(rows: readonly SecuritySessionItem[]): void {
    const ownId = asText(host.state.profile?.id);
    // With the own id "7", a row of user "8" is dropped and a row of user "7" stays unless it is
    // the current one. A row that names no user is kept as well.
    others = rows.filter(({ current, user_id }) => !current && (!ownId || !user_id || user_id === ownId));
    revokeAllButton.hidden = !others.length;
  }

  const sessions = createRead(host, {
    url: () => "/api/security/sessions",
    // The hint is worked out here because paint receives only the parsed data, not the reply that
    // holds the flag about cities.
    parse: (reply) => ({ rows: asRecords(reply.sessions).map(parseSession), hint: hintFor(view, reply) }),
    paint(data) {
      if (!data) return;
      const cards = data.rows.map((row) => securitySessionCard(row, view));
      keepOthers(data.rows);
      paintText(securitySessionsHint, data.hint);
      patch(securitySessionsList, cards.length ? html`${cards}` : noticeHtml("Нет активных сессий."));
      // Must follow keepOthers, which has just replaced the selection; called earlier, it would
      // hand over the ids of the previous read.
      keepSecurityGround(
        host,
        others.map(({ session_id }) => session_id),
      );
    },
    failure: "Ошибка",
    onStatus(status) {
      // The failure message takes the place of the cards, so the selection goes with them.
      // Otherwise the button could still end sessions that are no longer on the page.
      if (status.failure) keepOthers([]);
      showStatus(securitySessionsList, status, "sessions");
    },
  });
  const logins = createRead(host, {
    url: () => "/api/security/logins?limit=50",
    parse: (reply) => asRecords(reply.logins).map(parseLogin),
    paint(rows) {
      // Without data neither branch runs and the place is left to showStatus. An empty array does
      // count as data and gets the notice.
      if (rows?.length) paint(securityLoginsList, html`${rows.map((login) => loginRow(login, view))}`);
      else if (rows) paint(securityLoginsList, noticeHtml("Нет записей."));
    },
    failure: "Ошибка",
    onStatus: (status) => showStatus(securityLoginsList, status, "logins"),
  });

  const loadBoth = () => Promise.all([sessions.reload(), logins.reload()]);
  // The id is escaped to stay one segment of the path: "a/b" is sent as "a%2Fb".
  const end = (id: string) => revoke.send({ path: `/api/security/sessions/${encodeURIComponent(id)}/revoke` });

  async function endOne(id: string, button: HTMLElement): Promise<void> {
    // When the ending did not succeed, neither the toast nor the reload follows, and the card
    // stays where it was.
    if (!report(host, await whileDisabled([button], () => end(id)))) return;
    host.toast("Сессия завершена");
    await loadBoth();
  }

  async function endOneByOne(): Promise<number> {
    let ended = 0;
    // One request at a time, and a refused one does not stop the rest. Only accepted outcomes
    // count: three sessions with one refusal give 2.
    for (const { session_id } of others) if ((await end(session_id)).kind === "accepted") ended += 1;
    return ended;
  }

  async function endOthers(): Promise<void> {
    const question = `Завершить остальные сессии (${others.length})? Текущая останется активной.`;
    // The length is tested first, so that nobody is asked to confirm the ending of zero sessions.
    if (!others.length || !(await host.confirm(question))) return;
    const ended = await whileDisabled([revokeAllButton], endOneByOne);
    host.toast(ended ? `Завершено сессий: ${ended}` : "Не удалось завершить сессии");
    // Also after a partial or a complete failure, since some sessions may be gone while others are
    // still open.
    await loadBoth();
  }

  revokeAllButton.addEventListener("click", endOthers);
  return { loadBoth, loadSessions: sessions.reload, loadLogins: logins.reload, endOne };
}
