/*
 * Runs the router in a real page with stubbed screens and checks what a navigation leaves behind:
 * the route, the address, the pages on display, the lit menu entries, the focus and the scroll
 * position. A test builds its state with startPage, sets a fragment and awaits applyRoute, and it
 * bends the outcome through the two mocks it gets back: ensure decides when and whether a route is
 * admitted, screenOf supplies a screen to open. The router keeps its last fragment and navigation
 * in module variables that outlive a test, so tests that depend on an earlier screen first open
 * one themselves.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { PREFS_KEY } from "../../lib/prefs";
import { hearOfAddresses, showQuestion } from "../../lib/screen/kept-dialogs";
import { liveRefresh } from "../live/live-refresh";
import { routeEpoch } from "../on-screen";
import { state } from "../state";
import { seedRouteFromStorage } from "./route-choice";
import { applyRoute, waitForLatestRoute } from "./router";
import { setAddress, startPage } from "./router.fixture.ts";

const RECRUITER = { role: "admin", hiring_only: true };
const ownAddress = location.search;

/**
 * Setting the address through replaceState fires no hashchange, so the route has to be applied by
 * hand. The result is true when opened, false when refused and undefined when overtaken.
 */
function go(fragment: string) {
  setAddress(fragment);
  return applyRoute();
}

const shownPages = () =>
  [...document.querySelectorAll<HTMLElement>("[data-route-page]:not([hidden])")].map((page) => page.dataset.routePage);
/**
 * An entry counts as lit only with both marks, the class for the eye and aria-current for a screen
 * reader.
 */
const litEntries = () =>
  [...document.querySelectorAll<HTMLElement>("[aria-current=page].active")].map((link) => link.dataset.route);

beforeEach(() => {
  localStorage.clear();
  const pages = ["summary", "today", "team", "inventory", "leads", "tasks"].map(
    (page) => `<section data-route-page="${page}" hidden></section>`,
  );
  const menu = ["summary", "inventory", "interviews"].map((route) => `<a class="nav-item" data-route="${route}"></a>`);
  document.body.innerHTML = [...pages, ...menu].join("");
});
// A fragment set by a test replaces the query as well, so the query that the page began with is
// put back.
afterEach(() => setAddress(ownAddress));

// Each row gives the fragment, the route and the corrected address. A fragment that the route
// accepts stays whole, as "#today-beta" does, while storage gets the bare "today". "#goals" is
// rewritten to its route's own "#team". "constructor" is a name that every plain object inherits,
// so a lookup that took inherited names would find it; it has to fall back to summary.
test.each([
  ["", "summary", "#summary"],
  ["#today-beta", "today", "#today-beta"],
  ["#analysis?tab=cash-pace", "analysis", "#analysis?tab=cash-pace"],
  ["#goals", "team", "#team"],
  ["#dir", "summary", "#summary"],
  ["#constructor", "summary", "#summary"],
])("the fragment %j opens %s", async (fragment, route, address) => {
  startPage();
  expect(await go(fragment)).toBe(true);
  expect([state.route, location.hash, localStorage.getItem("tkr_route")]).toEqual([route, address, route]);
});

test("a menu entry that is chosen by a key leads into its screen, also a slow one, and the tab is called by it", async () => {
  const screens = startPage();
  await go("#summary");
  const link = document.querySelector<HTMLAnchorElement>(".nav-item[data-route=inventory]");
  link?.setAttribute("href", "#inventory");
  // Enter clicks the link that has the focus, and the click hides it. The focus is thus gone from
  // the menu well before the screen arrives 100 ms later, and must still end up on the page.
  link?.focus();
  // As a phone's menu does.
  link?.addEventListener("click", () => link.toggleAttribute("hidden", true));
  screens.ensure.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 100, true)));
  await userEvent.keyboard("{Enter}");
  await go("#inventory");
  expect(document.activeElement?.getAttribute("data-route-page")).toBe("inventory");
  expect(document.title).toMatch(/^Инвентаризация/);
});

// The rows set the precedence: a fragment beats the preferred start route, which beats the stored
// one. A preference that names no route is passed over, so "nowhere" leaves "#tasks". A stored
// route that this profile may not open seeds nothing, and a recruiter is led from "#today" to
// "#recruiting" but keeps "#leads".
test.each([
  { stored: "finance-ad", seeded: "#finance" },
  { stored: "cash-pace", seeded: "#analysis?tab=cash-pace" },
  { stored: "tasks-beta", seeded: "#tasks" },
  { stored: "dir", seeded: "" },
  { stored: "tasks", startRoute: " team ", seeded: "#team" },
  { stored: "tasks", startRoute: "nowhere", seeded: "#tasks" },
  { stored: "tasks", startRoute: "team", fragment: "#posts", seeded: "#posts" },
  { stored: "tasks", profile: RECRUITER, fragment: "#today", seeded: "#recruiting" },
  { stored: "tasks", profile: RECRUITER, fragment: "#leads", seeded: "#leads" },
])("a start with %j", ({ stored, startRoute, fragment = "", profile, seeded }) => {
  startPage(profile && { profile });
  // An undefined startRoute is dropped by JSON.stringify, so those rows store an empty record.
  localStorage.setItem(PREFS_KEY, JSON.stringify({ startRoute }));
  localStorage.setItem("tkr_route", stored);
  setAddress(fragment);
  seedRouteFromStorage();
  expect(location.hash).toBe(seeded);
});

test("a route without a menu entry lights the one that stands for it", async () => {
  startPage();
  await go("#equipment");
  expect([shownPages(), litEntries()]).toEqual([["inventory"], ["inventory"]]);
  await go("#leads");
  expect(litEntries()).toEqual(["interviews"]);
  // The menu changes while leads is already open, so the route is applied once more to choose the
  // entry anew.
  document.body.insertAdjacentHTML("beforeend", `<a class="nav-item" data-route="leads"></a>`);
  await go("#leads");
  expect(litEntries()).toEqual(["leads"]);
});

test("a slow route never replaces the one chosen after it", async () => {
  const screens = startPage();
  let arrive = (_ready: boolean) => {};
  // Only the first navigation gets this held promise; the next falls back to the mock's default
  // and is admitted at once.
  screens.ensure.mockReturnValueOnce(
    new Promise((resolve) => {
      arrive = resolve;
    }),
  );
  const tasks = { open: vi.fn() };
  screens.screenOf.mockImplementation((route) => (route === "tasks" ? tasks : undefined));
  go("#tasks");
  // Taken while tasks is still the latest, so the waiter has to notice that team replaced it and
  // answer with team's true, not with the undefined of the overtaken route.
  const latest = waitForLatestRoute();
  await go("#team");
  arrive(true);
  expect(await latest).toBe(true);
  expect([state.route, shownPages(), location.hash]).toEqual(["team", ["team"], "#team"]);
  expect(tasks.open).not.toHaveBeenCalled();
});

test("modules that do not come leave the open screen alive and its fragment in place", async () => {
  const screens = startPage();
  await go("#today-beta");
  // A new epoch is begun only when a screen opens. An unchanged one shows that the refused route
  // never got that far.
  const epoch = routeEpoch();
  screens.ensure.mockResolvedValueOnce(false);
  expect(await go("#tasks")).toBe(false);
  expect([shownPages(), location.hash, routeEpoch()]).toEqual([["today"], "#today-beta", epoch]);
});

test("a dialog whose input the person keeps holds the route back, also one that was asked for long before", async () => {
  const screens = startPage();
  await go("#today");
  screens.ensure.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 20, true)));
  // The refusal is given to the hashchange, and the hearing ends before the route is applied. The
  // first attempt must therefore find an answer from earlier, and the second must no longer be
  // bound by it.
  const endHearing = hearOfAddresses(async () => false);
  dispatchEvent(new Event("hashchange"));
  endHearing();
  expect(await go("#tasks")).toBe(false);
  expect([shownPages(), location.hash]).toEqual([["today"], "#today"]);
  expect(await go("#tasks")).toBe(true);
});

test("a question closes with the screen that asked it, not while that screen still waits for the answer", async () => {
  const screens = startPage();
  const question = document.body.appendChild(document.createElement("dialog"));
  let isOpenOnLeaving: boolean | undefined;
  // Notes whether the question is open at the moment the screen is asked. Closing it before that
  // would take away a dialog whose answer the screen may be waiting for.
  const mayLeave = async () => {
    isOpenOnLeaving = question.open;
    return true;
  };
  screens.screenOf.mockReturnValueOnce({ open() {}, mayLeave });
  await go("#today");
  showQuestion(question);
  await go("#tasks");
  expect([isOpenOnLeaving, question.open]).toEqual([true, false]);
});

test("the live refresh rests until the route's first loads have ended", async () => {
  const screens = startPage();
  let answer = () => {};
  const load = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // The screen's load stays pending until answer is called, so the first check sees the rest
  // period of a route still loading.
  screens.screenOf.mockReturnValueOnce({ open: () => load });
  await go("#summary");
  expect(liveRefresh.restsUntil).toBeGreaterThan(Date.now());
  answer();
  // The rest is lifted in a promise callback after the load settles, hence the polling.
  await vi.waitFor(() => expect(liveRefresh.restsUntil).toBe(0));
});

test("a screen begins at its top, or where it brings today into sight as it opens", async () => {
  const screens = startPage();
  // Without a tall body the window could not scroll, and each position would read 0.
  document.body.style.height = "5000px";
  onTestFinished(() => document.body.removeAttribute("style"));
  await go("#today");
  scrollTo(0, 900);
  await go("#tasks");
  expect(scrollY).toBe(0);
  // The router scrolls to the top before it opens the screen, so the 700 set while opening
  // survives, whereas the 900 left on the previous screen does not.
  screens.screenOf.mockReturnValueOnce({ open: () => scrollTo(0, 700) });
  await go("#summary");
  expect(scrollY).toBe(700);
});
