/*
 * Drives the router through a fake bridge and a small page of sections and menu links. Most cases
 * set a fragment, apply the route and then compare the visible page, the lit entry, the address
 * and the bridge's state. Slow or failed module loads, dialogs and screens are played by one-time
 * mocks, so that the order of events is under the test's control.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { hearOfAddresses, showQuestion } from "../../../lib/screen/kept-dialogs";
import { fakeRouterBridge, setAddress } from "../router.fixture.ts";
import type { RouterBridge } from "../router-bridge";
import { appRouter } from ".";

const RECRUITER = { role: "admin", hiring_only: true };
const ownAddress = location.search;

/**
 * Sets the address before applying it, because the router is given no route and reads it from
 * there. The result tells whether the route was opened.
 */
function go(bridge: RouterBridge, fragment: string) {
  setAddress(fragment);
  return appRouter.applyRoute(bridge);
}

const shownPages = () =>
  [...document.querySelectorAll<HTMLElement>("[data-route-page]:not([hidden])")].map((page) => page.dataset.routePage);
const litEntries = () =>
  [...document.querySelectorAll<HTMLElement>("[aria-current=page].active")].map((link) => link.dataset.route);

beforeEach(() => {
  localStorage.clear();
  const pages = ["summary", "today", "team", "inventory", "leads", "tasks"].map(
    (page) => `<section data-route-page="${page}" hidden></section>`,
  );
  // Leads has a page but no entry here, which lets a later test see interviews lit in its place.
  const menu = ["summary", "inventory", "interviews"].map((route) => `<a class="nav-item" data-route="${route}"></a>`);
  document.body.innerHTML = [...pages, ...menu].join("");
});
afterEach(() => setAddress(ownAddress));

// Aliases such as "#goals" are rewritten to the real route, while "#today-beta" and the tab query
// keep their form. "constructor" is a name that plain objects inherit, so a bare lookup in a table
// would find something. It has to fall back to summary.
test.each([
  ["", "summary", "#summary"],
  ["#today-beta", "today", "#today-beta"],
  ["#analysis?tab=cash-pace", "analysis", "#analysis?tab=cash-pace"],
  ["#goals", "team", "#team"],
  ["#dir", "summary", "#summary"],
  ["#constructor", "summary", "#summary"],
])("the fragment %j opens %s", async (fragment, route, address) => {
  const bridge = fakeRouterBridge();
  expect(await go(bridge, fragment)).toBe(true);
  expect([bridge.state.route, location.hash, localStorage.getItem("tkr_route")]).toEqual([route, address, route]);
});

// A fragment in the address beats the start route from the preferences, which beats the stored
// one. " team " is trimmed, and "nowhere" gives way to the stored "tasks". A recruiter's "#today"
// becomes "#recruiting", but "#leads" is left alone.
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
  const bridge = fakeRouterBridge(profile && { profile });
  bridge.loadPrefs.mockReturnValue({ startRoute });
  localStorage.setItem("tkr_route", stored);
  setAddress(fragment);
  appRouter.seedRouteFromStorage(bridge);
  expect(location.hash).toBe(seeded);
});

test("a route without a menu entry lights the one that stands for it", async () => {
  const bridge = fakeRouterBridge();
  await go(bridge, "#equipment");
  expect([shownPages(), litEntries()]).toEqual([["inventory"], ["inventory"]]);
  await go(bridge, "#leads");
  expect(litEntries()).toEqual(["interviews"]);
  document.body.insertAdjacentHTML("beforeend", `<a class="nav-item" data-route="leads"></a>`);
  // The same address is applied again: now that leads has its own entry, interviews must no longer
  // be lit.
  await go(bridge, "#leads");
  expect(litEntries()).toEqual(["leads"]);
});

test("a slow route never replaces the one chosen after it", async () => {
  const bridge = fakeRouterBridge();
  let arrive = (_ready: boolean) => {};
  // The first module load hangs until arrive is called, so the tasks route is still pending when
  // team is chosen.
  bridge.ensureRouteModules.mockReturnValueOnce(
    new Promise((resolve) => {
      arrive = resolve;
    }),
  );
  const tasks = { open: vi.fn() };
  bridge.screenOf.mockImplementation((route) => (route === "tasks" ? tasks : undefined));
  // Not awaited, as it cannot finish before arrive is called further down.
  go(bridge, "#tasks");
  // Taken while tasks is the latest route, yet it must follow the change and resolve with the
  // outcome of team.
  const latest = appRouter.waitForLatestRoute();
  await go(bridge, "#team");
  arrive(true);
  expect(await latest).toBe(true);
  expect([bridge.state.route, shownPages(), location.hash]).toEqual(["team", ["team"], "#team"]);
  // The late modules must not open the screen that was left behind.
  expect(tasks.open).not.toHaveBeenCalled();
});

test("modules that do not come leave the open screen alive and its fragment in place", async () => {
  const bridge = fakeRouterBridge();
  await go(bridge, "#today-beta");
  // An unchanged epoch at the end shows that the failed route never began a new render.
  const epoch = bridge.routeRenderEpoch;
  bridge.ensureRouteModules.mockResolvedValueOnce(false);
  expect(await go(bridge, "#tasks")).toBe(false);
  expect([shownPages(), location.hash, bridge.routeRenderEpoch]).toEqual([["today"], "#today-beta", epoch]);
});

test("a dialog whose input the person keeps holds the route back, also one that was asked for long before", async () => {
  const bridge = fakeRouterBridge();
  await go(bridge, "#today");
  // The modules take 20 ms, longer than the dialog needs to answer. The refusal therefore has to
  // be remembered until they have come.
  bridge.ensureRouteModules.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 20, true)));
  const endHearing = hearOfAddresses(async () => false);
  dispatchEvent(new Event("hashchange"));
  // Nobody listens any more when the route is applied, so the false below can only come from the
  // answer given earlier.
  endHearing();
  expect(await go(bridge, "#tasks")).toBe(false);
  expect([shownPages(), location.hash]).toEqual([["today"], "#today"]);
  // A refusal holds back one attempt. Asking for the same address again goes through.
  expect(await go(bridge, "#tasks")).toBe(true);
});

test("a question closes with the screen that asked it, not while that screen still waits for the answer", async () => {
  const bridge = fakeRouterBridge();
  const question = document.body.appendChild(document.createElement("dialog"));
  let isOpenOnLeaving: boolean | undefined;
  const mayLeave = async () => {
    // Noted at the moment the screen is asked, as the question may be what it is waiting for.
    // Afterwards the dialog must be closed.
    isOpenOnLeaving = question.open;
    return true;
  };
  // The mock hands out this screen once, so the router has to hold on to it from opening until
  // leaving.
  bridge.screenOf.mockReturnValueOnce({ open() {}, mayLeave });
  await go(bridge, "#today");
  showQuestion(question);
  await go(bridge, "#tasks");
  expect([isOpenOnLeaving, question.open]).toEqual([true, false]);
});

test("the live refresh rests until the route's first loads have ended", async () => {
  const bridge = fakeRouterBridge();
  let answer = () => {};
  const load = new Promise<void>((resolve) => {
    answer = resolve;
  });
  bridge.screenOf.mockReturnValueOnce({ open: () => load });
  // Resolves although the screen's load is still pending: the route does not wait for it, only the
  // live refresh does.
  await go(bridge, "#summary");
  expect(bridge.liveRouteSettlingUntil).toBeGreaterThan(Date.now());
  answer();
  // Zero ends the rest early, as soon as the load is over, instead of at the time set before.
  await vi.waitFor(() => expect(bridge.liveRouteSettlingUntil).toBe(0));
});

test("a bridge that lacks a member is refused before anything changes", () => {
  const bridge = fakeRouterBridge();
  Reflect.deleteProperty(bridge, "ensureRouteModules");
  // The error is thrown at once and not as a rejected promise, hence the wrapping function.
  expect(() => appRouter.applyRoute(bridge)).toThrow("TarkelAppRouter: missing dependency ensureRouteModules");
});
