/*
 * Tests what launch links open, which links may leave for other apps, and how the widget setup
 * hands over its link. The link rules are checked as plain functions. The rest mounts a screen
 * against an in-process server, whose switches cut, drop or hold replies so that a test can act at
 * an exact moment. Profile changes are made straight on the host's state, to stand for a change of
 * account in mid-flow.
 */
import { expect, test, vi } from "vitest";
import type { InterviewsReply } from "../../contracts/hiring";
import type { TaskListReply } from "../../contracts/tasks";
import { globals } from "../../lib/globals";
import type { LaunchLink } from "../../lib/launch-link";
import { ANDROID_APP_ID } from "../../lib/settings";
import { find } from "../../page/page.fixture";
import { startInProcess, TEST_DATE } from "../../server/in-process";
import { mountScreen } from "../../tests/support/mount-screen";
import { followLaunchLink } from "./actions";
import { allowedExternalHref } from "./external-links";
import { isWidgetLink } from "./widget-link";

// A host matches whole or after a dot, so "not-t.me" fails though it ends in "t.me". Some hosts
// are tied to a path: the same map site passes under /maps and fails elsewhere. Letter case and
// outer spaces do not matter, as " GEO:" shows.
test.each([
  ["https://t.me/tarkel", true],
  ["https://WEB.telegram.org/a/", true],
  ["https://t.me.evil.example/tarkel", false],
  ["https://not-t.me/tarkel", false],
  ["http://t.me/tarkel", false],
  ["https://www.google.com/maps/place/1", true],
  ["https://google.com/search?q=maps", false],
  ["https://yandex.ru/maps/2", true],
  ["https://yandex.ru/", false],
  ["tel:+79005550101", true],
  [" GEO:55.7,37.6", true],
  ["javascript:alert(1)", false],
  ["#today", false],
  ["/login?add=1", false],
  ["", false],
])("%s goes to the app: %s", (link, isAllowed) => {
  expect(allowedExternalHref(link) !== "").toBe(isAllowed);
});

/**
 * The cases below vary just the part after the fragment sign, where an intent link names its
 * scheme and package.
 */
const intent = (rest: string) => `intent://widget/token/1#Intent;${rest}`;

// The long link has 25 characters before its 4072 digits, 4097 in all. The wrong intents each
// break one thing: the closing "end", the package or the scheme.
test.each([
  ["the app's own scheme", "revarevuz://widget/token/1", true],
  ["too long", `revarevuz://widget/token/${"1".repeat(4072)}`, false],
  ["a second line", "revarevuz://widget/token/1\n", false],
  ["another purpose", "revarevuz://external?u=1", false],
  ["the app's intent", intent(`scheme=tarkelcrm;package=${ANDROID_APP_ID};end`), true],
  ["an intent without its end", intent(`scheme=tarkelcrm;package=${ANDROID_APP_ID};`), false],
  ["another app", intent("scheme=tarkelcrm;package=evil.example;end"), false],
  ["another scheme", intent(`scheme=http;package=${ANDROID_APP_ID};end`), false],
])("a widget link with %s", (_case, link, isSafe) => {
  expect(isWidgetLink(link)).toBe(isSafe);
});

const NOTHING = { open: "", task: "", city: "", interview: "" };

test("a widget's link opens one thing, the first that it names", async () => {
  const { server, host, toasts } = await mountScreen("summary", "admin");
  // Unnamed fields stay empty strings, so each call shows just the parts of the link that matter
  // to it.
  const follow = (link: Partial<LaunchLink>) => followLaunchLink(host, { ...NOTHING, ...link });
  const openDialogs = () => [...document.querySelectorAll("dialog[open]")].map(({ id }) => id);
  const closeDialogs = () => document.querySelectorAll("dialog").forEach((dialog) => void dialog.close());

  // The link names an action and a city. The action wins, so the city stays severogorsk.
  await follow({ open: "ad-expense", city: "primorsk" });
  expect([openDialogs(), host.state.route, host.city.code()]).toEqual([["expenseDialog"], "finance-ad", "severogorsk"]);
  // Dialogs are closed between the steps, or the next list of open ones would still hold the
  // earlier dialog.
  closeDialogs();
  await follow({ open: "interview" });
  expect(openDialogs()).toEqual(["interviewDialog"]);
  closeDialogs();

  const { interviews } = (await server.api("admin").get<InterviewsReply>("/api/interviews?city=severogorsk")).body;
  await follow({ interview: String(interviews[0]?.id) });
  expect(openDialogs()).toEqual(["interviewEditDialog"]);
  closeDialogs();
  await follow({ interview: "gone" });
  expect(toasts.at(-1)).toBe("Собеседование не нашлось — возможно, уже прошло или отменено");

  const { tasks } = (await server.api("admin").get<TaskListReply>("/api/tasks")).body;
  // An action that is not in the table is passed over, and the task that the link also names is
  // revealed.
  await follow({ open: "unknown", task: String(tasks.at(-1)?.id) });
  expect(document.querySelector(".board-row.is-revealed")?.textContent).toContain(tasks.at(-1)?.title);

  // The day is closed on the server first, so that adding a shift fails and the action's own
  // failure text appears.
  await server.api("owner").post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed" });
  await follow({ open: "exit" });
  expect(toasts.at(-1)).toBe("Выход нельзя добавить: день закрыт или действие недоступно");
  await follow({ city: "primorsk" });
  expect([host.city.code(), openDialogs()]).toEqual(["primorsk", []]);
});

async function openSetup(login = "observer") {
  const mounted = await mountScreen("launch-links.widget-setup", login);
  // The page has to look like the app before the setup is opened; otherwise openWidgetSetup
  // answers false, as in the last test.
  vi.stubGlobal("TarkelNativeShell", { bundled: true, appVersion: 52 });
  expect(await globals.openWidgetSetup()).toBe(true);
  // Counts the token requests made so far, which shows whether a click really asked for a link.
  const tokens = () => mounted.server.switches.requests({ path: "/api/widget/token" }).length;
  return { ...mounted, tokens };
}

const status = () => find("#widgetSetupStatus").textContent;
const connect = () => find<HTMLButtonElement>("#widgetSetupConnect");
const transfer = () => find<HTMLAnchorElement>("#widgetSetupTransfer");

test("an account that is not confirmed asks for no link; a lost answer asks for none again", async () => {
  const { server, tokens } = await openSetup();
  // With the account check cut off, the click must stop before the token request. The button stays
  // enabled, since nothing has been asked for yet and another try does no harm.
  const cut = server.switches.cut({ path: "/api/me" });
  connect().click();
  await vi.waitFor(() => expect(status()).toContain("Аккаунт или подключение не подтверждены"));
  cut.off();
  expect([tokens(), connect().disabled]).toEqual([0, false]);

  // This time the request reaches the server and only its answer is lost. The page cannot know
  // whether a link was issued, so the second click must leave the count at 1 and the button
  // disabled.
  server.switches.dropReply({ path: "/api/widget/token" });
  connect().click();
  await vi.waitFor(() => expect(status()).toContain("Повторного запроса не будет"));
  connect().click();
  expect([tokens(), connect().disabled, transfer().hidden]).toEqual([1, true, true]);
});

test("a link that came for one account is not handed over under another", async () => {
  const { server, host } = await openSetup("manager");
  const held = server.switches.holdReply({ path: "/api/widget/token" });
  connect().click();
  // Waits until the request has arrived, so that the account changes between the question and its
  // answer.
  await held.hit;
  const { profile } = host.state;
  host.state.profile = profile && { ...profile, accountId: "f".repeat(32) };
  held.off();
  // Nothing visible is expected to happen, so there is no condition to wait for; the pause gives a
  // wrong handover time to show itself.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect([transfer().hidden, transfer().hasAttribute("href")]).toEqual([true, false]);

  // The second half starts afresh under the first account and gets as far as a visible link. The
  // account changes only then, which tests the check made at the click itself.
  host.state.profile = profile;
  find("#widgetSetupDialog [data-dialog-dismiss]").click();
  await globals.openWidgetSetup();
  connect().click();
  await vi.waitFor(() => expect(transfer().hidden).toBe(false));
  host.state.profile = profile && { ...profile, accountId: "f".repeat(32) };
  // It must be cancelable, or defaultPrevented would stay false even after the page had refused
  // the click.
  const click = new MouseEvent("click", { bubbles: true, cancelable: true });
  transfer().dispatchEvent(click);
  // The refused click closes the dialog too, and no mark of a connected widget may be left behind.
  expect([click.defaultPrevented, find<HTMLDialogElement>("#widgetSetupDialog").open]).toEqual([true, false]);
  expect(localStorage.getItem("tk:widget:connected")).toBeNull();
});

test("outside the app there is nothing to connect", async () => {
  // The same login can open the setup in the test above, so the refusal here comes from the
  // missing app and not from the account.
  await mountScreen("launch-links.widget-setup", "manager", { server: startInProcess() });
  expect(await globals.openWidgetSetup()).toBe(false);
});
