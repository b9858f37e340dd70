import { expect, test } from "vitest";
import { TEST_DATE } from "../../server/in-process";
import { KIRILL, startEvening, VERA } from "./workday.fixture";

test("entering the same day again keeps rows and unsent edits", async () => {
  const { open, clock } = startEvening();
  const page = await open();
  await page.type(VERA, "revenue", "900");
  const row = page.row(VERA);
  expect(await clock.until(page.screen.loadWorkDay())).toBe(true);
  expect(page.row(VERA)).toBe(row);
  expect(row.revenue).toBe("900");
});

test.each([false, true])("rows left unsent stay with their own day (storage full: %s)", async (isFull) => {
  const { open, clock, serverDay, shiftsOf } = startEvening();
  const page = await open();
  page.device.refuses = () => isFull;
  await page.addShift(KIRILL, "5000");
  page.typePlan("60000");

  // A day without a plan of its own; tomorrow has a seeded one.
  page.state.date = "2026-07-18";
  expect(await page.flush()).toBe(false);
  await clock.until(page.screen.refreshDayStatus());
  await clock.pass(30_000);
  expect([page.state.rows, page.state.plan, page.line.writes()]).toEqual([[], "", []]);

  page.state.date = TEST_DATE;
  await clock.until(page.screen.loadWorkDay());
  await clock.pass(5000);
  expect(await shiftsOf(KIRILL)).toMatchObject([{ revenue: 5000 }]);
  expect((await serverDay()).day.plan).toBe(60_000);
});

test("the late answer for another day changes nothing, and nobody waits for it", async () => {
  const { open, clock } = startEvening();
  const page = await open({ date: "2026-07-15" });
  expect(page.state.dayClosedPersisted).toBe(true);
  page.line.latencyMs = 10_000;
  const older = page.screen.mergeServerShifts();
  await clock.pass();
  page.line.latencyMs = 0;
  page.state.date = "2026-07-17";
  const loaded = page.screen.loadWorkDay();
  expect([page.state.dayClosedPersisted, page.state.dayFinance]).toEqual([false, null]);
  expect(await clock.until(Promise.all([older, loaded]), 1000)).toEqual([false, true]);
  await clock.pass(10_000);
  expect(page.state.rows).toEqual([]);
});

test("a draft loaded at start-up is never stored under the city chosen afterwards", async () => {
  const { open } = startEvening();
  const first = await open();
  await first.addShift(KIRILL, "5000");
  first.close();
  const page = await open({ device: first.device, unloaded: true });
  page.context.parts.drafts.loadDraft();
  page.state.summaryCity = "primorsk";
  page.screen.saveDraft();
  expect(page.screen.hasStoredDraft()).toBe(false);
});

test("a day whose first paint waits for its read is read without waiting for that paint", async () => {
  const { open, clock } = startEvening();
  const first = await open();
  first.close();
  const page = await open({ device: first.device, unloaded: true });
  Object.assign(page.context, { isDayNear: () => true, nextPaint: () => new Promise(() => {}) });
  expect(page.screen.hasStoredDraft()).toBe(true);
  expect(await clock.until(page.screen.loadWorkDay(), 5000)).toBe(true);
});

test("the badge says that a day could not be read of which only the device's draft is on screen", async () => {
  const { open, clock } = startEvening();
  const first = await open();
  first.close();
  const page = await open({ device: first.device, unloaded: true });
  page.line.mishapOf = () => "busy";
  void page.screen.loadWorkDay();
  await clock.pass(1000);
  expect([page.state.rows.length > 0, page.seen.badge]).toEqual([true, "read-error"]);
});

test("a cold start is tried three more times, then the operator is asked", async () => {
  const { open, clock } = startEvening();
  const page = await open({ unloaded: true });
  const started = clock.now();
  const readAt: number[] = [];
  page.line.mishapOf = ({ path }) =>
    path === "/api/work-day" && readAt.push(clock.now() - started) ? "busy" : undefined;
  expect(await clock.until(page.screen.loadWorkDay())).toBe(false);
  await clock.pass(60_000);
  expect([...new Set(readAt)]).toEqual([0, 350, 1350, 3850]);
  expect(page.context.elements.betaList?.querySelector("[data-workday-retry]")).not.toBeNull();

  page.line.heal();
  expect(await clock.until(page.context.parts.initialLoad.retryLoad())).toBe(true);
  expect(page.state.rows).toHaveLength(9);
});
