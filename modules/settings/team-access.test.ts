/*
 * Checks what `TEAM_ACCESS` answers about the person, about leaving the workday and about the
 * chosen city. The page's globals are stubbed per test through `given` and restored afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { TEAM_ACCESS as host } from "./team-access";

function given(names: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(names)) vi.stubGlobal(name, value);
}

beforeEach(() => {
  document.body.innerHTML = "";
});
afterEach(() => vi.unstubAllGlobals());

// The rows walk down the order of identities: the account wins over `actorRef`, which wins over
// `id` and `uid`.
test.each([
  [{ profile: { role: "admin", accountId: "42", actorRef: "emp:1" } }, "a:42", true],
  [{ profile: { role: "admin", actorRef: "emp:1", id: 3 }, portalMode: true }, "emp:1", false],
  [{ profile: { role: "admin", uid: 7, disabled: true } }, "tg:7", false],
  [{ profile: { role: "admin" }, bootHalted: true }, "tg:", false],
])("the context of %j", (state, principal, permissionsFresh) => {
  given({ state, liveRefresh: { awaitsAccess: false, hiddenAt: 0 } });
  // The quotes that `JSON.stringify` adds keep `tg:` from matching a key with `tg:7`.
  const actorKey = expect.stringContaining(JSON.stringify(principal));
  expect(host.getTeamAccessContext()).toMatchObject({ actorKey, permissionsFresh });
});

// The last row may leave although its flush answers false: off `today` and with nothing pending,
// the flush is not asked.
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
