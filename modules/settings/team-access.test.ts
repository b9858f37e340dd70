import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { TEAM_ACCESS as host } from "./team-access";

function given(names: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(names)) vi.stubGlobal(name, value);
}

beforeEach(() => {
  document.body.innerHTML = "";
  given({ hiringAttendanceContext: () => ({ sessionKey: "1", scopeKey: "rights", permissionsFresh: true }) });
});
afterEach(() => vi.unstubAllGlobals());

test.each([
  [{ profile: { accountId: "42", actorRef: "emp:1" } }, "a:42", true],
  [{ profile: { actorRef: "emp:1", id: 3 }, portalMode: true }, "emp:1", false],
  [{ profile: { uid: 7, disabled: true } }, "tg:7", false],
  [{ profile: {}, bootHalted: true }, "tg:", false],
])("the context of %j", (state, principal, permissionsFresh) => {
  given({ state });
  const actorKey = JSON.stringify([principal, "1"]);
  expect(host.getTeamAccessContext()).toEqual({ actorKey, scopeKey: "rights", permissionsFresh });
});

test.each([
  ["today", false, async () => true, true],
  ["today", false, async () => undefined, false],
  ["summary", true, () => Promise.reject(new Error("lost")), false],
  ["summary", false, async () => false, true],
])("leaving %s with pending writes %s, case %#", async (route, pending, flushWorkdayPending, mayLeave) => {
  given({ state: { route }, hasPendingWorkdayWrites: () => pending, flushWorkdayPending });
  expect(await host.beforeTeamAccessWorkdayLeave()).toBe(mayLeave);
});

test("an accepted city that is no longer the current one counts as refused", async () => {
  given({ selectCity: async () => true, currentCity: () => "aksai" });
  expect([await host.selectTeamAccessCity("primorsk"), await host.selectTeamAccessCity("aksai")]).toEqual([
    false,
    true,
  ]);
});
