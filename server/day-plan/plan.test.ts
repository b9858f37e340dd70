/*
 * Exercises the day plan from outside, through its commands and the replies of the workday, the
 * team and the portal, so it also shows what a change of the plan does to shifts and pay. A test
 * starts its own in-process server, changes the plan or delivers a check, and reads the result
 * back. Time, checks and now and then the world itself are moved directly through the server.
 * Because every change raises a revision, the awaits must stay in order, and a row's target must
 * be read again after the row has changed, unless a conflict is what the test wants.
 */
import { describe, expect, test } from "vitest";
import type { DayPlanBoard, DayPlanCommandName } from "../../contracts/day-plan";
import type { PortalEarningsLive, PortalHomeShift } from "../../contracts/portal-today";
import type { RosterEmployee } from "../../contracts/team";
import type { WorkDayReply, WorkShiftSaveReply } from "../../contracts/workday-api";
import { cityByCode } from "../ground/rights";
import { TEST_DATE } from "../in-process";
import { runningDay } from "../workday/days";
import { PLAN_PATH, planAt } from "./plan.fixture";
import { planOf } from "./plans";

const [ANNA, VERA] = ["Анна Ветрова", "Вера Зимина"];
/**
 * The free employee has no row at the start: planning them takes the roster from 9 rows to 10.
 * Tests that need one more person rely on this.
 */
const [FREE_ID, FIRED_ID] = ["110", "114"];
/**
 * Matched as a part of the reply, so the message and the details of the last change may differ
 * from case to case.
 */
const CONFLICT = { status: 409, body: { code: "REVISION_CONFLICT", conflict: true } };
const WORKDAY = `/api/work-day?city=severogorsk&date=${TEST_DATE}`;

// The offline baseline has to hold still while checks come in, or every sale would make queued
// commands stale. Vera's 700 arrives as 70 000 minor units, and once her row is deleted the same
// revenue must show up as unplanned instead of vanishing.
test("the roster follows the day's shifts, and a check moves no baseline", async () => {
  const { read, server, send, rowOf, api } = planAt();
  const before = await read();
  expect(before.roster.map(({ automaticStatus }) => automaticStatus.code).slice(5)).toEqual([
    "started",
    "not_started",
    "finished",
    "finished",
  ]);
  const badge = await api.get(`/api/nav-counts?city=severogorsk&date=${TEST_DATE}`);
  expect(badge.body).toMatchObject({ interviewsToday: before.interviews.count });
  expect(before.historicalCityHint).toMatchObject({ days: 30, toDate: "2026-07-15" });

  server.switches.deliverCheck({ employee: VERA, amount: 700 });
  expect((await read()).offlineCurrent).toEqual(before.offlineCurrent);
  const { row, target } = await rowOf(VERA);
  expect(row.actual).toMatchObject({ started: true, matchStatus: "linked", revenueMinor: 70_000, checksCount: 1 });
  expect((await send("delete_row", target)).body.unplannedActual).toMatchObject([{ name: VERA, revenueMinor: 70_000 }]);
});

// The workday keeps its plan in whole units, the day plan in minor ones: 5 000 050 and 500 000
// make 5 500 050, which is 55 000.5 and becomes 55 001 there. The day plan itself keeps the exact
// sum.
test("the target is the workday's plan, rounded there, and from then on only the day plan changes it", async () => {
  const { setTarget, send, read, server, api } = planAt({ date: "2026-07-20" });
  const workday = async () => (await api.get<WorkDayReply>("/api/work-day?city=severogorsk&date=2026-07-20")).body;
  const plain = async (plan: number) => api.post("/api/work-day/plan", { day_id: (await workday()).day.id, plan });
  const unset = await read();
  expect(unset.cityPlan.defined).toBe(false);
  await plain(30_000);
  // Read before the workday's own plan was set to 30 000. That change counts as one of the target,
  // so this revision is out of date although no day plan command came between.
  const stale = {
    teamAmountMinor: 1,
    pdAmountMinor: 0,
    pdCount: 0,
    expectedBusinessDayRevision: unset.cityPlan.revision,
  };
  expect(await send("set_plan_components", stale)).toMatchObject(CONFLICT);

  const cursor = server.world.cursor;
  const { body } = await setTarget(5_000_050, 500_000, 1);
  expect(body.calculation).toMatchObject({ effectiveMinor: 5_500_050, team: { amountMinor: 5_000_050 } });
  expect(server.world.cursor).toBeGreaterThan(cursor);
  expect((await plain(60_000)).body.code).toBe("WORK_DAY_PLAN_MANAGED");
  // This commit carries a plan of 1, and the managed one must outlast it: the next read still
  // finds 55 001.
  await api.post("/api/work-day/commit", { city: "severogorsk", date: "2026-07-20", plan: 1 });
  expect((await workday()).day).toMatchObject({ plan: 55_001, planManaged: true });
});

// Only the target's revision is old here, since `send` reads the plan's anew. The check raises the
// day's revision but not the one at which the target last changed, so the earlier number still
// passes.
test("a check that arrives is no conflict for the target", async () => {
  const { read, send, server } = planAt();
  const expectedBusinessDayRevision = (await read()).cityPlan.revision;
  server.switches.deliverCheck({ employee: VERA, amount: 700 });
  const { body } = await send("set_plan_components", { mode: "calculate", pdCount: 1, expectedBusinessDayRevision });
  expect(body.calculation).toMatchObject({ effectiveMinor: 5_500_000, pd: { amountMinor: 500_000, complete: true } });
});

test("a chain passes its own changes and its repeats, but not a colleague's", async () => {
  const { read, send, rowOf, server } = planAt();
  const first = await read();
  const { target } = await rowOf(ANNA);
  // Every command names the revisions of the first read, as a queue filled without a connection
  // would. What links them is `previousClientKey`, which the first one lacks. By the third command
  // Anna's row has already moved on, and only the chain explains why her old revision is accepted.
  const queued = (place: number, command: DayPlanCommandName, payload: object) =>
    send(command, payload, {
      date: TEST_DATE,
      expectedPlanRevision: first.header.revision,
      idempotencyKey: `command-${place}`,
      clientKey: `op:command-${place}`,
      previousClientKey: place ? `op:command-${place - 1}` : undefined,
      offlineProtocol: 3,
      offlineOperation: "dayplan.command",
      entityKey: `dayplan:severogorsk:${TEST_DATE}`,
      expectedActor: first.offlineOperations?.actor,
      expectedCity: "severogorsk",
      expectedCurrent: first.offlineCurrent,
    });
  const sums = { pdAmountMinor: 0, pdCount: 0, expectedBusinessDayRevision: first.cityPlan.revision };
  await queued(0, "patch_row", { ...target, changes: { note: "раз" } });
  await queued(1, "set_plan_components", { ...sums, teamAmountMinor: 100 });
  await queued(2, "patch_row", { ...target, changes: { note: "два" } });
  await queued(3, "set_plan_components", { ...sums, teamAmountMinor: 200 });
  await queued(4, "upsert_row", { employeeId: FREE_ID });
  // The same key and place again: the roster must stay at 10 rows, and the reply must still carry
  // the baseline as it is now, so that the queue can go on from it.
  const repeat = await queued(4, "upsert_row", { employeeId: FREE_ID });
  const now = await read();
  expect(repeat.body.offlineAfter).toEqual(now.offlineCurrent);
  expect([now.roster.length, now.roster[0]?.note, now.cityPlan.amountMinor]).toEqual([10, "два", 200]);

  // The colleague changes Vera's row and the next queued command Anna's. It is refused all the
  // same, although the chain before it was accepted in full.
  await planAt({ login: "admin" }, server).patch(VERA, { note: "чужая правка" });
  expect(await queued(5, "patch_row", { ...target, changes: { note: "три" } })).toMatchObject(CONFLICT);
});

// The plan starts at revision 1 and the first command makes it 2. The repeat still names 1, yet it
// is answered from its key and adds no second row, while a new key with the same revision is a
// conflict.
test("a direct command is applied once per key, and only on the revisions that it saw", async () => {
  const { send, rowOf, patch } = planAt();
  const again = { idempotencyKey: "one", expectedPlanRevision: 1 };
  await send("upsert_row", { employeeId: FREE_ID }, again);
  const { body } = await send("upsert_row", { employeeId: FREE_ID }, again);
  expect([body.idempotent, body.roster.length]).toEqual([true, 10]);
  expect(await send("set_header", { summaryNote: "" }, { expectedPlanRevision: 1 })).toMatchObject(CONFLICT);
  // The target is taken before the patch on purpose: the plan's revision will be current when the
  // deletion is sent, but the row's will not.
  const { target } = await rowOf(ANNA);
  await patch(ANNA, { note: "раз" });
  expect(await send("delete_row", target)).toMatchObject(CONFLICT);
  // Preparing the workflow neither checks the plan's revision nor raises it. The 3 comes from the
  // start at 1, the added row and Anna's patch.
  expect((await send("prepare_workflow", {}, { expectedPlanRevision: 0 })).body.header.revision).toBe(3);
});

// These inputs are wrong whatever the revision, so the answer must not be a 409, which would tell
// the caller to refresh and try again. The first case pairs a good note with an impossible time:
// the note must not be saved alone.
test.each([
  ["patch_row", { changes: { note: "верно", plannedStartLocal: "25:00" } }],
  ["patch_row", { changes: { minimumTargetMinor: -1 } }],
  ["patch_row", { changes: { employeeId: FREE_ID } }],
  ["patch_row", { changes: { mentorEmployeeId: FREE_ID } }],
  ["upsert_row", { employeeId: "101" }],
  ["upsert_row", { employeeId: FIRED_ID }],
  ["upsert_row", { employeeId: "201" }],
  ["replace_row", { employeeId: FREE_ID, minimumTargetMinor: 0, reason: "уже работает" }],
  ["set_plan_components", { teamAmountMinor: 1, pdAmountMinor: 1, pdCount: 0, expectedBusinessDayRevision: 1 }],
  ["set_plan_components", { mode: "calculate", pdCount: 2, expectedBusinessDayRevision: 1 }],
] as const)("%s %j is refused, as no conflict, and changes nothing", async (command, payload) => {
  const { send, read, rowOf } = planAt();
  const { roster, header } = await read();
  // Anna's current target goes in first, so no case can fail merely for a missing or old row
  // revision. Commands that address no row carry it along as well.
  const { status } = await send(command, { ...(await rowOf(ANNA)).target, ...payload });
  expect([400, 422]).toContain(status);
  expect(await read()).toMatchObject({ roster, header });
});

// The shift follows the plan's mentor each time, also to nobody at all. That ends once somebody
// has typed a name on the shift itself: the later change in the plan must leave it alone.
test("a mentor who is changed after the first check is paid for teaching, unless the shift names somebody else", async () => {
  const { patch, api, server } = planAt();
  // One of the mentors is finishing their last shift here.
  const owner = server.api("owner");
  const { employees } = (await owner.get<{ employees: RosterEmployee[] }>("/api/employees?city=severogorsk")).body;
  // Employee 103 moves to another city before being named as the mentor. The last step of the loop
  // shows that their name is still found for this day.
  await owner.post("/api/employees", { ...employees.find(({ id }) => id === "103"), city: "primorsk" });
  const newcomer = async () =>
    (await api.get<WorkDayReply>(WORKDAY)).body.shifts.find(({ employee_name }) => employee_name === "Софья Лунина");
  const trainers: unknown[] = [(await newcomer())?.trainee_name];
  for (const mentorEmployeeId of ["102", "", "103"]) {
    await patch("Софья Лунина", { mentorEmployeeId });
    trainers.push((await newcomer())?.trainee_name);
  }
  expect(trainers).toEqual([ANNA, "Тимур Садыков", "", "Марья Ёлкина"]);

  // The shift's id makes this an edit of the newcomer's existing shift. The name typed differs
  // from each mentor in the loop, so the final check can tell which source won.
  const typed = { id: (await newcomer())?.id, trainee_name: VERA, trainee_employee_id: "107" };
  await api.post("/api/work-day/shift", { city: "severogorsk", date: TEST_DATE, ...typed });
  await patch("Софья Лунина", { mentorEmployeeId: "102" });
  expect(await newcomer()).toMatchObject(typed);
});

// An employee with the status `intern` must not be turned away like the fired one in the refusals
// above.
test("a trainee can be planned, as the editor offers", async () => {
  const { send, server } = planAt();
  const trainee = server.world.cities[0]?.employees.find(({ status }) => status === "intern");
  expect(await send("upsert_row", { employeeId: trainee?.id })).toMatchObject({ status: 200 });
});

// Without a card there is no id to join the plan's row and the shift by, so the name has to do.
// The second case plans only the first name, while the shift has the full one.
test.each(["Ника Фролова", "Ника"])(
  "the mentor of a newcomer without a card, who is planned as «%s», is paid for teaching, too",
  async (name) => {
    const { server, api } = planAt();
    const date = "2026-07-17";
    server.switches.setClock(`${date}T14:00:00+03:00`);
    // The name is changed in the world itself, past the commands. This works only because `planOf`
    // hands out the live row. If no row had the full name, the change would go to a throwaway
    // object and both cases would test the same plan.
    const row = planOf(cityByCode(server.world, "severogorsk"), date).rows.find((each) => each.name === "Ника Фролова");
    Object.assign(row ?? {}, { name });
    const shift = { city: "severogorsk", date, employee_name: "Ника Фролова", revenue: 2000 };
    const { body } = await api.post<WorkShiftSaveReply>("/api/work-day/shift", shift);
    expect(body.shift).toMatchObject({ level_code: "P", trainee_name: "Тимур Садыков", employee_id: "" });
  },
);

// Three ways for a mentor to drop out, each of which has to clear the name from a shift that is
// already open and keep it off one that opens later.
test.each([
  ["set_outcome", { outcome: "no_show" }],
  ["delete_row", {}],
  ["replace_row", { minimumTargetMinor: 0, reason: "заболел" }],
] as const)("a mentor who does not come (%s) is not paid for teaching", async (command, payload) => {
  const { patch, send, rowOf, api, server } = planAt();
  const hire = async (full_name: string) =>
    (await api.post<{ id: string }>("/api/employees", { city: "severogorsk", full_name, status: "active" })).body.id;
  const [newcomer, successor] = [await hire("Ада Новикова"), await hire("Лев Запасной")];
  // The mentor's own row comes first: naming him while he has none is one of the refusals above.
  await send("upsert_row", { employeeId: FREE_ID });
  await patch("Софья Лунина", { mentorEmployeeId: FREE_ID });
  await send("upsert_row", { employeeId: newcomer, roleKind: "pd", mentorEmployeeId: FREE_ID });
  const trainers = async () => {
    const { shifts } = (await api.get<WorkDayReply>(WORKDAY)).body;
    return ["Софья Лунина", "Ада Новикова"].map(
      (name) => shifts.find(({ employee_name }) => employee_name === name)?.trainee_name,
    );
  };
  // `undefined` means that the second newcomer has no shift yet, an empty string further down that
  // the shift has no mentor. The two must not be confused.
  expect(await trainers()).toEqual(["Кирилл Беляев", undefined]);
  const { target } = await rowOf("Кирилл Беляев");
  const more = command === "replace_row" ? { employeeId: successor } : {};
  expect(await send(command, { ...target, ...payload, ...more })).toMatchObject({ status: 200 });
  // The check opens the second newcomer's shift only after the mentor is gone, which covers the
  // path where a shift is filled from the plan as it opens.
  server.switches.deliverCheck({ employee: newcomer, amount: 6000 });
  expect(await trainers()).toEqual(["", ""]);
  // Only an outcome can be taken back on the same row. Its target is read again, since setting the
  // outcome has raised the row's revision.
  if (command !== "set_outcome") return;
  // Late after all.
  await send(command, { ...(await rowOf("Кирилл Беляев")).target, outcome: "" });
  expect(await trainers()).toEqual(["Кирилл Беляев", "Кирилл Беляев"]);
});

// The preview must change nothing: it names the plan's current revision, and the replacement that
// follows still uses the target from before it.
test("a replacement takes the time and the point, and leaves the old row as history", async () => {
  const { send, rowOf, read } = planAt({ date: "tomorrow" });
  const { row, target } = await rowOf(ANNA);
  const { totals, header } = await read();
  const { preview } = (await send("preview_replacement", { ...target, employeeId: FREE_ID })).body;
  expect(preview).toMatchObject({ planRevision: header.revision, person: { name: "Кирилл Беляев" } });
  const chosen = { ...target, employeeId: FREE_ID, minimumTargetMinor: 150_050, reason: "заболела" };
  const { body } = await send("replace_row", chosen);
  const { plannedStartLocal, locationName } = row;
  // The old row stays first and its successor comes right behind it. The totals stay equal, so the
  // row kept as history is not counted beside the new one.
  expect(body.roster.slice(0, 2)).toMatchObject([
    { id: row.id, outcome: "replaced" },
    { plannedStartLocal, locationName, targets: { minimumMinor: 150_050 } },
  ]);
  expect(body.totals).toEqual(totals);
});

test("an approval survives a comment and a time, and no change of a sum or a person", async () => {
  const { read, patch, setTarget, send, approve, rowOf } = planAt({ login: "regional" });
  const state = async () => (await read()).header.regionalApproval.state;
  // This hash belongs to the content before any change. It is kept to show that nobody can approve
  // a plan by the hash of an earlier one.
  const { contentSha256 } = (await read()).header.regionalApproval;
  await patch(ANNA, { note: "с зонтом", plannedStartLocal: "09:30" });
  expect(await state()).toBe("approved");

  // Functions rather than started calls: each change has to begin from an approved plan, and
  // Vera's target must be read when her turn comes.
  const changes = [
    () => patch(ANNA, { minimumTargetMinor: 1 }),
    () => setTarget(100),
    () => send("upsert_row", { employeeId: FREE_ID }),
    async () => send("delete_row", (await rowOf(VERA)).target),
  ];
  for (const change of changes) {
    await change();
    expect(await state()).toBe("changed");
    expect(await send("set_regional_approval", { approved: true, contentSha256 })).toMatchObject(CONFLICT);
    // `approve` reads the new hash first, so it succeeds where the old one has just failed. It
    // also brings the state back to approved for the next change in the loop.
    expect((await approve()).body.header.regionalApproval).toMatchObject({ approved: true, approvedByUid: 4 });
  }
  expect((await approve(false)).body.header.regionalApproval.state).toBe("pending");
});

// What the reply offers and what the server enforces are checked side by side. If they drift
// apart, a person sees a button that fails or misses one that would work.
test.each([
  ["owner", true, true],
  ["regional", true, true],
  ["admin", true, false],
  ["manager", true, false],
  ["observer", false, false],
])("%s is offered exactly what is not answered with a 403", async (login, canEdit, canApprove) => {
  const { read, send, approve } = planAt({ login });
  expect((await read()).capabilities).toMatchObject({ canEdit, canPrepareWorkflow: canEdit, canApprove });
  expect((await send("prepare_workflow")).status).toBe(canEdit ? 200 : 403);
  expect((await approve()).status).toBe(canApprove ? 200 : 403);
});

// The two rights are separate: approving a city's plan does not bring the management of its points
// with it.
test("the city's regional director approves its plan, and leaves its points to the regional manager", async () => {
  const { api, read, approve } = planAt({ login: "regional2", city: "primorsk" });
  expect([(await read()).capabilities.canApprove, (await approve()).status]).toEqual([true, 200]);
  expect((await api.get("/api/points?city=primorsk")).body).toMatchObject({ capabilities: { manage: false } });
});

// The date is fixed rather than "today", because the clock moves 20 hours ahead and "today" would
// then mean another plan. Taking out the absentee must still work on the past day, since it could
// not be closed otherwise. After the closing, the plan is history and refuses edits.
test("a day with an absentee closes only once the row is gone, also when it has become a past day", async () => {
  const { read, send, rowOf, api, server } = planAt({ login: "owner", date: TEST_DATE });
  const close = () => api.post("/api/work-day/commit", { city: "severogorsk", date: TEST_DATE, status: "closed" });
  await send("upsert_row", { employeeId: FREE_ID });
  server.switches.setClock(server.world.now() + 20 * 3_600_000);
  expect((await close()).body).toMatchObject({
    code: "DAY_PLAN_UNRESOLVED",
    error: expect.stringContaining("Кирилл Беляев"),
  });
  expect((await api.get<WorkDayReply>(WORKDAY)).body.day.status).toBe("open");
  await send("delete_row", (await rowOf("Кирилл Беляев")).target);
  expect((await close()).status).toBe(200);
  expect(await read()).toMatchObject({ workflow: { phase: "history" }, capabilities: { canEdit: false } });
  expect((await send("set_header", { summaryNote: "поздно" })).body).toMatchObject({ code: "DAY_CLOSED" });
});

// The plan must not lose the name when the employee leaves the city's team: the refusal to close
// names the person, and the manager finds the row to remove by it.
test("whoever is moved to another city on the day keeps their name in the old one's plan, where they are to be taken out", async () => {
  const { send, read, api } = planAt({ login: "owner", date: TEST_DATE });
  await send("upsert_row", { employeeId: FREE_ID });
  const { employees } = (await api.get<{ employees: RosterEmployee[] }>("/api/employees?city=severogorsk")).body;
  const mover = employees.find(({ id }) => id === FREE_ID);
  expect((await api.post("/api/employees", { ...mover, city: "primorsk" })).status).toBe(200);
  expect((await read()).roster.at(-1)?.person.name).toBe("Кирилл Беляев");
  const close = { city: "severogorsk", date: TEST_DATE, status: "closed" };
  expect((await api.post("/api/work-day/commit", close)).body.error).toContain("Кирилл Беляев");
});

// A view narrows what the caller has and never widens it: the manager looking as user 4 gets one
// city, while the owner gets three for the same view. The array match also fixes the number of
// cities.
test("the board has the caller's cities, narrowed by a view as another manager", async () => {
  const { server } = planAt();
  const cities = async (login: string, query = "") =>
    (await server.api(login).get<DayPlanBoard>(`${PLAN_PATH}s?date=tomorrow${query}`)).body.cities;
  expect(await cities("manager", "&view_uid=4")).toMatchObject([
    { city: "severogorsk", businessDate: "2026-07-17", totals: { unresolved: 2, pd: 2 } },
  ]);
  const counts = ["", "&view_uid=4", "&view_uid=9&role=director"].map(
    async (query) => (await cities("owner", query)).length,
  );
  expect(await Promise.all(counts)).toEqual([5, 3, 1]);
});

// The two sources differ on purpose. The shift's plan of 12 000 units becomes 1 200 000 minor and
// wins as the effective target, while the row keeps its own 250 000. The point comes from the
// shift as well, though the plan names another.
test("a photographer sees their own row as their personal plan, and at work the point of their shift", async () => {
  const { patch, server, rowOf } = planAt();
  const own = server.api("photographer");
  const { location } = (await own.get<{ shift: PortalHomeShift }>("/api/my/home")).body.shift;
  await patch(ANNA, { minimumTargetMinor: 250_000, locationName: "Причал" });
  expect([location === "Причал", (await rowOf(ANNA)).row.actual.shiftPoints?.[0]]).toEqual([false, location]);
  const { body } = await own.get<PortalEarningsLive>("/api/my/earnings-live");
  expect(body.personalPlan).toMatchObject({
    effectiveTargetMinor: 1_200_000,
    effectiveSource: "shift",
    targetMinor: 250_000,
    rows: [{ locationName: location, status: "started" }],
  });

  // Nobody has given the shift a point: then the plan's still holds.
  for (const city of server.world.cities)
    for (const { fields } of runningDay(server.world, city).shifts) fields.location_name = "";
  const { personalPlan } = (await own.get<PortalEarningsLive>("/api/my/earnings-live")).body;
  expect(personalPlan?.rows).toMatchObject([{ locationName: "Причал" }]);
});

// The row's 730 000 minor units become 7300 on the shift, which is kept in whole units. Nobody
// edits the shift here: the check alone has to bring both values over.
test("the shift that a first check opens keeps the person's plan and point", async () => {
  const { send, server } = planAt();
  await send("upsert_row", { employeeId: FREE_ID, minimumTargetMinor: 730_000, locationName: "Причал" });
  server.switches.deliverCheck({ employee: FREE_ID, amount: 500 });
  const [city] = server.world.cities;
  const shift = city && runningDay(server.world, city).shifts.at(-1);
  expect(shift?.fields).toMatchObject({ employee_id: FREE_ID, plan: 7300, location_name: "Причал" });
});

describe("a shift that gets its person by hand", () => {
  const THEIRS = { plan: 7300, location_name: "Причал" };
  // The card sends these values even when nobody has touched them, so on a first save they do not
  // count as typed. That is the difficulty behind the cases below.
  const UNSAID = { plan: 5000, location_name: "" };
  const KIRILL = { employee_id: FREE_ID, employee_name: "Кирилл Беляев" };
  const DARYA = { employee_id: "111", employee_name: "Дарья Соколова" };
  const GUEST = { employee_id: "", employee_name: "Гость" };
  const SESSION = { level_code: "IF", level_touched: true };

  async function openShift() {
    const { send, api } = planAt();
    await send("upsert_row", { employeeId: FREE_ID, minimumTargetMinor: 730_000, locationName: "Причал" });
    await send("upsert_row", {
      employeeId: DARYA.employee_id,
      minimumTargetMinor: 610_000,
      locationName: "Вокзальная",
    });
    // The same client key makes all saves of a case go to one shift; another key opens a second
    // one. Whatever the body holds replaces the defaults.
    return async (body: object, client_key = "row") => {
      // As the workday's card sends it.
      const sent = { city: "severogorsk", date: TEST_DATE, client_key, ...UNSAID, ...body };
      return (await api.post<WorkShiftSaveReply>("/api/work-day/shift", sent)).body.shift;
    };
  }

  // Each case is a series of saves, and only the result of the last one is checked. Plan and point
  // are judged apart: where 5000 was typed over Kirill's 7300, Darya leaves that plan alone, yet
  // her point replaces his, which nobody had changed. A later 5000 is therefore a choice, although
  // the same number means nothing on the first save.
  test.each([
    ["takes their plan and point", [KIRILL], THEIRS],
    ["also if it was there before", [{ revenue: 500 }, KIRILL], THEIRS],
    ["keeps what was typed", [{ ...KIRILL, plan: 8000 }], { ...THEIRS, plan: 8000 }],
    ["is theirs to change", [KIRILL, UNSAID], UNSAID],
    [
      "keeps the usual plan, too, if it was typed over theirs",
      [KIRILL, { ...THEIRS, plan: 5000 }, { ...THEIRS, plan: 5000, ...DARYA }],
      { plan: 5000, location_name: "Вокзальная" },
    ],
    ["takes none for a session", [{ ...KIRILL, ...SESSION }], UNSAID],
    ["leaves the plan to the street if it becomes one", [KIRILL, { ...THEIRS, ...SESSION }], { ...THEIRS, plan: 5000 }],
    [
      "brings theirs in place of the former one's",
      [KIRILL, { ...THEIRS, ...DARYA }],
      { plan: 6100, location_name: "Вокзальная" },
    ],
    ["stays with whoever stands in for them", [KIRILL, { ...THEIRS, ...GUEST }], THEIRS],
  ])("%s", async (_name, saves, expected) => {
    const save = await openShift();
    let shift: object | undefined;
    for (const body of saves) shift = await save(body);
    expect(shift).toMatchObject(expected);
  });

  // The second shift of the same person gets the usual values. Were it given 7300 too, the day
  // would hold 14 600 for one planned row.
  test("counts the day's plan once", async () => {
    const save = await openShift();
    await save(KIRILL);
    expect(await save(KIRILL, "evening")).toMatchObject(UNSAID);
  });
});

// The revision is current, so the 422 can only come from the amount: 100 minor units are less than
// the part already set aside within the target.
test("the whole target cannot be set below its first-day part", async () => {
  const { read, send } = planAt();
  const expectedBusinessDayRevision = (await read()).cityPlan.revision;
  expect((await send("set_city_plan", { amountMinor: 100, expectedBusinessDayRevision })).status).toBe(422);
});
