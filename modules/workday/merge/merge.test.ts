/*
 * Checks what a merge lets onto the screen, with pages run against an in-process server on a clock
 * that the tests move. Most tests open a page, change something on it or on the server, disturb
 * the line if need be, then merge and compare rows, plan, finance state and badge. Reads can be
 * spoiled while writes still get through, which is how a save comes to be acknowledged without a
 * fresh snapshot. The tables at the end check the parsing of the revision alone.
 */
import { describe, expect, test } from "vitest";
import { TEST_DATE } from "../../../server/in-process";
import { readWorkdayRevision } from "../day-read";
import type { Mishap } from "../line.fixture";
import { ANNA, DARYA, KIRILL, type Page, startEvening, VERA } from "../workday.fixture";

/**
 * The path must match exactly, so commits to `/api/work-day/commit` are left out.
 */
const dayReads = (page: Page) => page.line.sent.filter(({ path }) => path === "/api/work-day").length;
const names = (page: Page) => page.state.rows.map((row) => row.employee);

/**
 * Later reads stay spoiled until the line is healed or this is called again; other methods pass
 * untouched.
 */
function readsMeet(page: Page, mishap: Mishap): void {
  page.line.mishapOf = ({ method }) => (method === "GET" ? mishap : undefined);
}

describe("a merge", () => {
  test("brings colleagues' changes in and keeps local order, records and edits", async () => {
    const { open, clock, server } = startEvening();
    const [a, b] = [await open(), await open({ login: "admin" })];
    await a.type(ANNA, "camera", "R6");
    await clock.until(a.screen.deleteRow(a.row(VERA).id));
    await a.flush();
    // The check goes to somebody who has no row on the second page yet, so the merge has to add
    // one.
    server.switches.deliverCheck({ employee: DARYA, amount: 700 });
    const before = names(b);
    const anna = b.row(ANNA);
    anna.routePoints.push({ location_name: "Пар", starts_at: "" });
    await b.addShift(KIRILL, "500");

    await b.merge();
    // The deleted shift goes, the others keep their places, and the row added here stays ahead of
    // the one the server brought.
    expect(names(b)).toEqual([...before.filter((name) => name !== VERA), KIRILL, DARYA]);
    // Identity matters, not only content: the merge must update the same object, or whoever holds
    // the row would go on editing a detached one.
    expect(b.row(ANNA)).toBe(anna);
    expect(anna).toMatchObject({ camera: "R6", routePoints: [{ location_name: "Пар" }] });
    expect(b.row(KIRILL)).toMatchObject({ revenue: "500", _unsynced: true });
  });

  // The assignment does not set `_unsynced`, so the half-made choice has to survive without the
  // row being marked as unsent.
  test("leaves a ticked referral box alone until the referrer is chosen", async () => {
    const page = await startEvening().open();
    const pending = { referral_enabled: true, referrer_employee_id: "", _referralSelectionPending: true };
    Object.assign(page.row("Софья Лунина"), pending);
    await page.merge();
    expect(page.row("Софья Лунина")).toMatchObject(pending);
  });

  test("drops a snapshot that is older than an acknowledged save", async () => {
    const { open, clock } = startEvening();
    const page = await open();
    readsMeet(page, { lateByMs: 3000 });
    const older = page.screen.mergeServerShifts();
    await page.type(VERA, "revenue", "900");
    expect(await clock.until(older)).toBe(false);
    // The acknowledgement has moved the generation on, so the first read yields false. The finance
    // is pending because the read that the save asked for is late as well.
    expect([page.row(VERA).revenue, page.state._workdayFinanceState]).toEqual(["900", "pending"]);
    await clock.pass(3000);
    expect([page.row(VERA).revenue, page.state._workdayFinanceState]).toEqual(["900", ""]);
  });

  test("that is forced waits for the running read and reads once more for all who ask", async () => {
    const { open, clock, server } = startEvening();
    const page = await open();
    const before = dayReads(page);
    page.line.latencyMs = 500;
    void page.screen.mergeServerShifts();
    await clock.pass(100);
    server.switches.deliverCheck({ employee: VERA, amount: 700 });
    const asked = [true, true, false].map((force) => page.screen.mergeServerShifts(force));
    // The unforced call joins the forced read instead of starting its own. Three calls and the
    // read already running thus make two requests, and the second brings the 700.
    expect(await clock.until(Promise.all(asked))).toEqual([true, true, true]);
    expect([dayReads(page) - before, page.row(VERA).revenue]).toEqual([2, "700"]);
  });

  // Each case with a body alters one field of this reply: no shifts, a day without its id and
  // plan, another date, another city, or a revision given as text.
  const day = { ok: true, city: "severogorsk", date: TEST_DATE, day: { id: "1", plan: 0 }, shifts: [] };
  test.each<Mishap>([
    "cut",
    "silence",
    "reply-garbled",
    { status: 200, body: { ...day, shifts: undefined } },
    { status: 200, body: { ...day, day: {} } },
    { status: 200, body: { ...day, date: "2026-07-15" } },
    { status: 200, body: { ...day, city: "primorsk" } },
    { status: 200, body: { ...day, revision: "5" } },
  ])("that meets %j changes nothing", async (mishap) => {
    const page = await startEvening().open();
    const kept = () => JSON.stringify([page.state.rows, page.state.plan, page.state.dayId, page.state.dayFinance]);
    const before = kept();
    readsMeet(page, mishap);
    expect(await page.merge()).toBe(false);
    expect(kept()).toBe(before);
    expect(page.state._workdayReadStatus).toMatchObject({ status: "error", preview: true });
  });

  test("says after two minutes without contact that the figures may be old", async () => {
    const { open, clock } = startEvening();
    const page = await open();
    readsMeet(page, "cut");
    // Failed reads do not renew the contact time. At 119,999 ms the badge still holds; one
    // millisecond more reaches the limit of 120,000, which is inclusive.
    await clock.pass(119_999);
    await page.merge();
    expect(page.seen.badge).toBe("loaded");
    await clock.pass(1);
    await page.merge();
    expect(page.seen.badge).toBe("stale");
  });
});

test("the day's finance counts as confirmed only while it fits the rows on screen", async () => {
  const { open, clock } = startEvening();
  const page = await open();
  const isConfirmed = () => page.state._workdayReadStatus?.financeCurrent?.() === true;
  expect(isConfirmed()).toBe(true);
  await page.type(VERA, "revenue", "900");
  expect(isConfirmed()).toBe(false);
  readsMeet(page, "cut");
  await clock.pass(30_000);
  // The one write got through, but the read after it was cut, so the finance ends as an error
  // rather than staying pending.
  expect([isConfirmed(), page.state._workdayFinanceState, page.line.writes().length]).toEqual([false, "error", 1]);
  page.line.heal();
  await page.merge();
  expect(isConfirmed()).toBe(true);
});

test("a colleague's close keeps a copy of what was not sent and names it", async () => {
  const { open, clock, server } = startEvening();
  const page = await open();
  await page.type(VERA, "revenue", "900");
  await page.addShift(KIRILL, "5000");
  page.typePlan("60000");
  // The close goes straight to the server, so the page learns of it only from its own next read.
  await server.api("admin").post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed" });
  page.startTicking();
  await clock.pass(30_000);

  expect(page.askConfirm.mock.calls.map(([message]) => message)).toEqual([
    expect.stringContaining(
      `\n${VERA} — 900\u00a0₽\n${KIRILL} — 5\u00a0000\u00a0₽\nПлан дня — 60\u00a0000\u00a0₽\n\nКопия осталась`,
    ),
  ]);
  // Only the two rows have copies; the typed plan survives in the notice alone.
  expect(page.device.recoveryCopies()).toMatchObject([{ revenue: "900" }, { revenue: "5000" }]);
  // The screen now shows the closed day's own figures, and nothing is left waiting to be sent.
  expect([page.row(VERA).revenue, page.state.plan, page.screen.hasPendingWorkdayWrites()]).toEqual([
    "",
    "52000",
    false,
  ]);
});

// The outer revision wins, null falls back to the day's, and 0 is a real revision, not a missing
// one.
test.each([
  [{ revision: 7, day: { revision: 9 } }, 7],
  [{ revision: null, day: { revision: 9 } }, 9],
  [{ revision: 0 }, 0],
  [{}, undefined],
])("the revision of %j is %s", (reply, revision) => expect(readWorkdayRevision(reply)).toBe(revision));

// 2 ** 53 is one past the largest safe integer, where neighbouring revisions could no longer be
// told apart.
test.each([-1, 2.5, "5", 2 ** 53])("the revision %j is refused", (revision) => {
  expect(() => readWorkdayRevision({ revision })).toThrow("Ревизия рабочего дня не подтверждена");
});
