/*
 * Runs the security pane in a real browser page against an in-process server, and checks the texts
 * and buttons a person would see. `open` prepares the page, the server's sessions, the profile and
 * the pane, in that order, and hands back the spies and the server. The tests then disturb chosen
 * requests through `server.switches` and poll the page until it settles. Two further tests cover
 * the device label and the time text without a pane.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { deviceLabel } from "../../../lib/domain/device-label";
import { securityWhen } from "../../../lib/screen/security-when";
import { find, showPartials } from "../../../page/page.fixture";
import { startInProcess } from "../../../server/in-process";
import { state } from "../../../shell/state";
import { paneHost } from "../settings.fixture";
import { createAccountSecurity } from "./index";

/**
 * Matches by the end of the path, so it covers ending any session, whatever comes before.
 */
const REVOKE = { path: /revoke$/ };

/** The person is signed in here, on three more devices, and so is a photographer. */
async function open(login: string) {
  // The markup and the id on `body` have to be there before `createAccountSecurity`, which looks
  // its elements up at once.
  await showPartials("modules/settings/account-security/security.html");
  document.body.id = "unifiedSecurityHost";
  const server = startInProcess();
  // The first device is written as markup, so a later test can see it come out as plain text.
  for (const device of ["<img src=x>", "Android Chrome/1", "iPhone Safari/1"]) server.signIn(login, device);
  server.signIn("photographer");
  const { id, rights } = server.account(login);
  state.profile = { id, ...rights };
  const { host, showToast, askConfirm } = paneHost(server.connect(login));
  const { load } = createAccountSecurity(host);
  await load();
  return { server, showToast, askConfirm, load };
}

const revokeAll = () => find<HTMLButtonElement>("#revokeAllButton");
/**
 * Takes whatever is bold in the list, so the heading of a failure counts as a title too.
 */
const titles = () => [...document.querySelectorAll("#securitySessionsList strong")].map((title) => title.textContent);

// The Edge line also names Chrome and Safari, so the more specific name has to win. The fourth
// shows that an unknown agent is cut to 40 characters.
test.each([
  ["Mozilla/5.0 (Linux; Android 14) Chrome/120.0 Mobile Safari/537.36", "Chrome · Android"],
  ["Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) Safari/604.1", "Safari · iOS"],
  ["Mozilla/5.0 (Windows NT 10.0) Chrome/120.0 Safari/537.36 Edg/120.0", "Edge · Windows"],
  ["x".repeat(50), "x".repeat(40)],
  ["", "Неизвестное устройство"],
])("%s is «%s»", (userAgent, label) => {
  expect(deviceLabel(userAgent)).toBe(label);
});

test("a stamp without a zone is UTC, and a text that is no time stays as it is", () => {
  // 15:42 in UTC and 18:42 at +03:00 are the same moment, so both must read alike.
  expect(securityWhen("2026-07-16 15:42:00")).toBe(securityWhen("2026-07-16T18:42:00+03:00"));
  expect([securityWhen(""), securityWhen("вчера")]).toEqual(["—", "вчера"]);
});

test("whoever ends a session finds the next one where it stood", async () => {
  const { server } = await open("manager");
  server.switches.delay(REVOKE, 50);
  const [first, next] = document.querySelectorAll<HTMLElement>("[data-revoke]");
  if (!first || !next) throw new Error("two sessions to end are missing");
  const { top } = next.getBoundingClientRect();
  await userEvent.click(first);
  await expect.poll(() => document.querySelectorAll("[data-gone]").length, { timeout: 5000 }).toBe(1);
  // The ended row is marked `data-gone` but must not let the next row move up under the pointer.
  expect([next.isConnected, next.getBoundingClientRect().top]).toEqual([true, top]);
});

test("ending the others spares this page and other people, and counts only what really ended", async () => {
  const { server, showToast, askConfirm } = await open("owner");
  // Three other sessions are to be ended and the first request is cut, so the toast must say 2.
  server.switches.cut({ ...REVOKE, nth: 1 });
  revokeAll().click();
  await expect.poll(() => showToast.mock.calls).toEqual([["Завершено сессий: 2"]]);
  expect(askConfirm).toHaveBeenCalledWith("Завершить остальные сессии (3)? Текущая останется активной.");
  // Left are the photographer's session, this page's own and the one whose request was cut;
  // sorting makes the check independent of their order.
  await expect.poll(() => titles().sort()).toEqual(["Анна Ветрова", "Виктор Лерант", "Виктор Лерант"]);

  revokeAll().click();
  await expect.poll(() => [titles(), revokeAll().hidden]).toEqual([["Виктор Лерант", "Анна Ветрова"], true]);
});

test("a session that did not end keeps its button, and a lost reply can be repeated", async () => {
  const { server, showToast } = await open("manager");
  expect(titles()).toContain("<img src=x>");
  const button = find<HTMLButtonElement>("[data-revoke]");
  // One garbled reply leaves the page unable to tell whether the session ended, so the row and its
  // button must stay for a second try.
  server.switches.garbleReply({ ...REVOKE, times: 1 });
  button.click();
  await expect.poll(() => [showToast.mock.lastCall?.[1], button.disabled]).toEqual(["error", false]);
  expect(titles()).toHaveLength(4);
  button.click();
  await expect.poll(() => [showToast.mock.lastCall, titles().length]).toEqual([["Сессия завершена"], 3]);
});

test("a late list does not bring ended sessions back, and a failed one offers nothing to end", async () => {
  const { server, showToast, load } = await open("manager");
  const slow = server.switches.holdReply({ path: "/api/security/sessions", times: 1 });
  const late = load();
  // Waits until the list request has arrived, so that it surely began before the sessions are
  // ended.
  await slow.hit;
  revokeAll().click();
  await expect.poll(() => showToast.mock.calls).toEqual([["Завершено сессий: 3"]]);
  await expect.poll(titles).toHaveLength(1);
  slow.off();
  await late;
  expect(titles()).toHaveLength(1);

  // Another session gives the button something to end, so its being hidden below is due to the
  // failed list.
  server.signIn("manager");
  await load();
  server.switches.refuse({}, 500, { ok: false, error: "База недоступна" });
  await load();
  expect(titles()).toContain("База недоступна");
  expect(revokeAll().hidden).toBe(true);
});
