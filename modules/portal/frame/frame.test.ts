/*
 * Drives the mounted cabinet in a real browser through its frame: switching tabs, read scopes, the
 * archive bar, the quiet refresh and the drawer. Each test mounts a cabinet on the checks tab and
 * then acts through the globals, the keyboard or window events. Late effects are polled, because
 * tabs, refreshes and focus settle after the call that starts them. Stubbed globals are taken down
 * after each test, while the shared state object is the one the cabinet itself uses.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { PortalTab } from "../../../contracts/portal";
import { globals } from "../../../lib/globals";
import { find } from "../../../tests/support/on-page";
import { captureReadScope, shownPortalView } from "../cabinet";
import { mountCabinet } from "../cabinet.fixture";
import { openChecks, openDialog, press, shownTotal, textOf } from "../checks/checks.fixture";

const { state } = globals;
/**
 * Sets off the refresh at once, without waiting for its 15-second timer.
 */
const backOnline = () => dispatchEvent(new Event("online"));

afterEach(() => vi.unstubAllGlobals());

test("a tab that comes late or not at all changes nothing, and one that is not built leads to today", async () => {
  await openChecks();
  const open = vi.fn();
  vi.stubGlobal("portalStatsTab", async (): Promise<PortalTab> => ({ open }));
  vi.stubGlobal("portalTopTab", async () => undefined);
  vi.stubGlobal("portalSlotsTab", undefined);
  const opening = () => document.querySelector<HTMLElement>("#portalTabs .is-opening")?.dataset.portalTab;
  // Deliberately not awaited: the switch to checks has to overtake it while it is still opening.
  const overtaken = globals.setPortalTab("stats");
  expect(opening()).toBe("stats");
  await globals.setPortalTab("checks");
  expect(opening()).toBeUndefined();
  // Both the overtaken switch and the one whose tab never came answer false, and the late tab's
  // open is not called.
  expect([await overtaken, await globals.setPortalTab("top"), state.portalTab, open.mock.calls]).toEqual([
    false,
    false,
    "checks",
    [],
  ]);
  await globals.setPortalTab("no-such-tab");
  expect(state.portalTab).toBe("today");
});

test("the last tab opens again, and the profile is read under a scope that the entry does not end", async () => {
  const { server, host } = await openChecks();
  await mountCabinet("checks", "photographer", { server });
  const scopes: (() => boolean)[] = [];
  // Stands in for the profile read and keeps its scope, to be asked later whether it still holds.
  vi.stubGlobal("loadMyProfile", async () => scopes.push(captureReadScope()));
  // With no tab in the state, entering has to restore checks from what was remembered.
  host.state.portalTab = "";
  globals.enterEmployeePortal();
  await expect.poll(() => scopes.map((isCurrent) => isCurrent())).toEqual([true]);
  expect(shownPortalView()?.dataset.portalView).toBe("checks");
});

// The two flags are what a plain and a quiet scope should answer after the change. Only the quiet
// one ends at an open dialog, so a background refresh gives way where a read the person asked for
// goes on.
test.each<[string, () => unknown, boolean, boolean]>([
  ["nothing", () => {}, true, true],
  ["an open dialog", openDialog, true, false],
  ["a switch to the same tab", () => globals.setPortalTab("checks"), false, false],
  ["an equal profile", () => Object.assign(state, { profile: { ...state.profile } }), false, false],
  ["midnight", () => vi.setSystemTime(Date.now() + 6 * 3_600_000), false, false],
])("the read scope after %s", async (_case, change, plain, quiet) => {
  await openChecks();
  const scopes = [captureReadScope(), captureReadScope({ quiet: true })];
  // Some changes return a promise and others do not; awaiting suits both.
  await change();
  expect(scopes.map((isCurrent) => isCurrent())).toEqual([plain, quiet]);
});

test("photographers of an archived city are told", async () => {
  const { server } = await openChecks();
  const isTold = () => document.querySelector<HTMLElement>("#portalArchivedBar")?.hidden === false;
  expect(isTold()).toBe(false);
  // The cabinet is mounted again afterwards, as the bar is set when the header is drawn.
  for (const city of server.world.cities) city.isArchived = true;
  await mountCabinet("checks", "photographer", { server });
  expect(isTold()).toBe(true);
});

test("a failed refresh keeps the figures under a note, and the next one takes the note away", async () => {
  const { server } = await openChecks();
  const sick = server.switches.refuse({ path: "/api/my/checks" });
  backOnline();
  await expect.poll(() => textOf("[data-portal-live-note]")).toBe("Обновление задерживается · повторим автоматически");
  expect(shownTotal()).toBe(11_400);
  sick.off();
  // Adds 100 on the server alone, so the page can reach 11 500 from 11 400 only by a refresh that
  // really read the figures.
  await server.api("photographer").post("/api/my/check", { amount: 100, client_key: "from another phone" });
  backOnline();
  await expect.poll(() => [shownTotal(), textOf("[data-portal-live-note]")]).toEqual([11_500, ""]);
});

test("the drawer keeps the focus, and gives it back at Escape", async () => {
  // Below the drawer's limit of 860 pixels.
  await page.viewport(390, 844);
  await openChecks();
  press("#portalNavToggle");
  // Polled, since the focus moves a frame after opening.
  await expect.poll(() => document.activeElement?.id).toBe("portalNavClose");
  // The close button is the first stop, so going backwards has to wrap to the last one, the logout
  // button.
  await userEvent.tab({ shift: true });
  expect(document.activeElement?.id).toBe("portalLogout");
  await userEvent.keyboard("{Escape}");
  expect([document.activeElement?.id, document.body.matches(".portal-nav-open")]).toEqual(["portalNavToggle", false]);
});

test("a section chosen by key leads into it, and names the page", async () => {
  await page.viewport(1440, 900);
  await openChecks();
  find("[data-portal-tab=today]").focus();
  await userEvent.keyboard("{Enter}");
  // The focus must land on the view itself, not stay on the link that was pressed.
  await expect.poll(() => document.activeElement).toBe(shownPortalView());
  expect([state.portalTab, document.title]).toEqual(["today", "Сегодня · Кабинет фотографа — Tarkel Operations"]);
});
