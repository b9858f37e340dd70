/*
 * Checks when the workday may be left with unsettled edits. The helper builds createLeaving around
 * stubs whose flush fails, so the answer hangs on the reason, the network, the rows, the plan and
 * access to the city. It returns that answer with the number of drafts saved and the toasts shown.
 * The tables go through these cases, and the last test runs the listener for a returning network
 * against a whole simulated page.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { Departure } from "../../contracts/screen";
import type { AppState } from "../../contracts/state";
import type { WorkdayRow } from "../../contracts/workday";
import { blankRow } from "../../lib/domain/workday-row";
import { state as startingState } from "../../shell/state";
import { createLeaving } from "./leaving";
import { startEvening, VERA } from "./workday.fixture";

/** Leaves a day whose flush says no. */
async function leave(
  reason: Departure["reason"],
  rows: WorkdayRow[],
  online: boolean,
  isPlanSafe = true,
  access: Partial<AppState> = {},
) {
  const [toast, saveDraft, ending] = [vi.fn(), vi.fn(), new AbortController()];
  // createLeaving hangs listeners on the document and the window. The abort takes them off, or
  // later tests would set them off too.
  onTestFinished(() => ending.abort());
  vi.spyOn(navigator, "onLine", "get").mockReturnValue(online);
  const mayLeave = createLeaving(
    { state: { ...startingState, ...access, rows }, toast, signal: ending.signal },
    {
      flushWorkdayPending: async () => false,
      sendWorkdayPending: async () => false,
      resumeWorkdayWrites: () => undefined,

      hasPendingWorkdayWrites: () => true,
      pendingSaveError: () => (access.profile ? "Вера Зимина: сохранение не подтверждено." : ""),
      persistDraft: () => true,
      isPlanSafe: () => isPlanSafe,
      saveDraft,
    },
  );
  const leaves = await mayLeave({ reason, isWanted: () => true });
  // Toasts are cut at their first colon, so the tables compare the refusal without its
  // explanation.
  return { leaves, drafts: saveDraft.mock.calls.length, toasts: toast.mock.calls.map(([text]) => text.split(":")[0]) };
}

const unsaved = (marks: Partial<WorkdayRow>) => ({ ...blankRow("r", "a|2026-07-16"), _unsynced: true, ...marks });

// Offline the way is open whatever the rows hold. Online each unsynced row must lie in the outbox
// without a conflict, and the plan must be safe. The conflict here has revision 0, so zero has to
// count as one.
test.each([
  { name: "offline", online: false, rows: [unsaved({})], leaves: true },
  { name: "all in the outbox", online: true, rows: [unsaved({ _offlinePendingClientKey: "k" })], leaves: true },
  {
    name: "one unconfirmed",
    online: true,
    rows: [unsaved({ _offlinePendingClientKey: "k" }), unsaved({})],
    leaves: false,
  },
  {
    name: "in conflict",
    online: true,
    rows: [unsaved({ _offlinePendingClientKey: "k", _conflictRevision: 0 })],
    leaves: false,
  },
  { name: "only the plan", online: true, rows: [], isPlanSafe: false, leaves: false },
  {
    name: "all but the plan in the outbox",
    online: true,
    rows: [unsaved({ _offlinePendingClientKey: "k" })],
    isPlanSafe: false,
    leaves: false,
  },
])("leaving the workday with unsettled edits, $name: $leaves", async ({ online, rows, isPlanSafe, leaves }) => {
  expect(await leave("route", rows, online, isPlanSafe)).toEqual(
    leaves ? { leaves, drafts: 1, toasts: [] } : { leaves, drafts: 0, toasts: ["Раздел не переключён"] },
  );
});

test.each([
  ["city", "Город не переключён"],
  ["date", "Дата не переключена"],
] as const)("another %s is refused even without a network", async (reason, refusal) => {
  expect(await leave(reason, [unsaved({})], false)).toEqual({ leaves: false, drafts: 0, toasts: [refusal] });
});

test.each(["route", "city", "date"] as const)(
  "whoever has lost the city gets away from it (%s), and reads what is left on the device",
  async (reason) => {
    // City b is neither among the cities nor in the profile, so hasLostCity decides before the
    // reason is looked at. A given profile also makes the stub return an error text, which the
    // toast carries.
    const lost = { summaryCity: "b", cities: [{ code: "a" }], profile: { role: "manager", cities: ["a"] } };
    expect(await leave(reason, [unsaved({})], true, true, lost)).toEqual({
      leaves: true,
      drafts: 1,
      toasts: ["Доступ к городу закончился. Вера Зимина"],
    });
  },
);

test("the returning network leaves sums alone that somebody is typing", async () => {
  const { open, clock } = startEvening();
  const page = await open();
  const ending = new AbortController();
  onTestFinished(() => ending.abort());
  createLeaving({ state: page.state, toast: vi.fn(), signal: ending.signal }, page.screen);
  for (const [takings, plan] of [
    ["9", "65"],
    ["9000", "65000"],
  ] as const) {
    await page.type(VERA, "revenue", takings, ["input"]);
    page.typePlan(plan);
    await clock.pass(300);
    // The network returns 300 ms after each typing. Sending at once would put 9 and 65 on the
    // line; the single write of each after the pause has to carry 9000 and 65,000.
    dispatchEvent(new Event("online"));
    await clock.pass(300);
  }
  await clock.pass(3000);
  expect(page.line.writes().map(({ revenue, plan }) => revenue ?? plan)).toEqual([9000, 65_000]);
});
