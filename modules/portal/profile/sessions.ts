// The devices on which the account is signed in, and its recent sign-ins.
import type { Host } from "../../../contracts/host";
import type { OwnSession } from "../../../contracts/portal-profile";
import { whileDisabled } from "../../../lib/dom/dom";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { asRecords, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { tabsHtml } from "../../../lib/screen/look/controls";
import { isFailed } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { portalProfileReadOnly } from "../cabinet";
import { sessionRowHtml } from "./session-row";

/**
 * Each key does three jobs: it is the value of its tab, the last part of the request path, and the
 * name of the member that holds the rows in the reply. A key changed here therefore changes what
 * is asked of the server and where the rows are looked for.
 */
const LISTS = {
  sessions: { label: "Устройства", empty: "Других активных устройств нет" },
  logins: { label: "История входов", empty: "История входов пока пуста" },
};

function parseSession(row: Record<string, unknown>): OwnSession {
  return {
    session_id: asText(row.session_id),
    current: Boolean(row.current),
    revoked: Boolean(row.revoked),
    expires_at: asText(row.expires_at),
    user_agent: asText(row.user_agent),
    created_at: asText(row.created_at),
    ip: asText(row.ip),
  };
}

/**
 * Leaves out this device and sessions already ended. Before the first reply there are no rows, and
 * the default turns that into an empty list.
 */
const othersOf = (rows: OwnSession[] = []) => rows.filter(({ current, revoked }) => !current && !revoked);

export function createSessions(host: Host) {
  const page = findElements({
    profileSecurity: "element",
    profileSecurityTabs: "element",
    profileSecurityNotice: "element",
    profileSecurityList: "element",
    profileSecurityRevokeOthers: "button",
  });
  const revoke = createCommand(host, { failure: "Не удалось завершить сессию", keyField: false });
  let tab: keyof typeof LISTS = "sessions";

  function renderMySecurity(rows: OwnSession[] | undefined): void {
    // True only once a reply has come with no rows. Undefined rows mean that nothing has been
    // read, so the empty text is not shown for them.
    const empty = rows?.length === 0 && html`<p class="empty">${LISTS[tab].empty}</p>`;
    patch(page.profileSecurityList, empty || html`${rows?.map((row) => sessionRowHtml(row, tab === "sessions"))}`);
    // With the current session and one revoked session the filter leaves nothing, so the button
    // stays hidden though two rows are listed.
    page.profileSecurityRevokeOthers.hidden = tab !== "sessions" || !othersOf(rows).length;
  }

  const list = createRead(host, {
    url: () => `/api/my/security/${tab}`,
    bare: true,
    // The tab is looked up again when the reply is parsed, as it was for the url, so both follow
    // the present choice and not the one at creation.
    parse: (reply) => asRecords(reply[tab]).map(parseSession),
    paint: renderMySecurity,
    notice: () => page.profileSecurityNotice,
    skeletonLines: 2,
    failure: "Не удалось загрузить безопасность",
  });

  // Draws the tabs before the request, so the chosen one is marked while its list is still
  // loading. The first opening, the refresh button, a change of tab and the end of a session all
  // come through here.
  async function loadMySecurity(visit?: { signal: AbortSignal }): Promise<void> {
    const choices = Object.entries(LISTS).map(([value, { label }]) => ({ value, label }));
    patch(
      page.profileSecurityTabs,
      tabsHtml({ label: "Безопасность", mark: "data-security-tab", chosen: tab, choices }),
    );
    // A read-only cabinet gets a sentence in place of the list, and no request is made.
    if (!portalProfileReadOnly()) await list.reload(visit);
    else paint(page.profileSecurityList, html`<p class="empty">Безопасность доступна только владельцу кабинета</p>`);
  }

  function end(sessionId: string) {
    return revoke.send({ path: `/api/my/security/sessions/${encodeURIComponent(sessionId)}/revoke`, body: {} });
  }

  async function revokeMySession(sessionId: string, button: HTMLElement): Promise<void> {
    // The button is disabled while the request runs, so a second click cannot end the same session
    // twice.
    const outcome = await whileDisabled([button], () => end(sessionId));
    if (isFailed(outcome)) host.toast(outcome.message, "warn");
    else host.toast("Сессия завершена", "success");
    // Reloaded after a failure too, so the list shows what the server holds and not what the click
    // was meant to do.
    await loadMySecurity();
  }

  async function revokeOtherSessions(_value: string, button: HTMLElement): Promise<void> {
    // Taken from the last read list, by the same filter that decides whether the button is shown.
    const targets = othersOf(list.data);
    // One request goes out for each session, all at the same time, and the button stays disabled
    // until the last has answered.
    const outcomes = await whileDisabled([button], () => Promise.all(targets.map(({ session_id }) => end(session_id))));
    // With three targets and one failure the toast counts two ended and one error.
    const failed = outcomes.filter(isFailed).length;
    if (failed) host.toast(`Завершено: ${targets.length - failed}, ошибок: ${failed}`, "warn");
    else host.toast("Другие сессии завершены", "success");
    await loadMySecurity();
  }

  function chooseTab(chosen: string): Promise<void> {
    // Whatever is not "logins" falls back to "sessions", so the tab is always a key of LISTS.
    tab = chosen === "logins" ? chosen : "sessions";
    return loadMySecurity();
  }

  bindActions(host, page.profileSecurity, {
    click: {
      "security-tab": chooseTab,
      "security-refresh": () => loadMySecurity(),
      "security-revoke-others": revokeOtherSessions,
      "session-revoke": revokeMySession,
    },
  });
  return { load: loadMySecurity };
}
