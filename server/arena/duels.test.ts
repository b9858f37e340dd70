/*
 * Plays duels of photographers and of cities from the challenge to the payment, and checks who may
 * act, when a score is frozen and whose money moves. Each test opens its own arena, sends commands
 * under a login and reads the result back through the routes, while some states are set directly
 * in the world's records. Time moves only by wait, in minutes, and a duel whose end has come is
 * settled or called off by a later request, so the order of waiting, reading and comparing money
 * matters. Sums sent as terms are whole units, and fields ending in Minor hold hundredths of them.
 */
import { expect, test } from "vitest";
import type { ArenaNetworkReply, CityDuelsReply, DuelCandidatesReply } from "../../contracts/arena";
import type { DirectorPayrollReply } from "../../contracts/director";
import type { WorkDayReply } from "../../contracts/workday-api";
import { archiveCity, settleCity } from "../cities/archive.fixture";
import { leadershipOf } from "../cities/leaders";
import { lockMonth } from "../closure/closure.fixture";
import { planOf } from "../day-plan/plans";
import { auditLog } from "../ground/audit";
import { TEST_DATE } from "../in-process";
import { cityDuelAdjustment } from "../pay/postings";
import { dayOf } from "../workday/days";
import { ANNA, GLEB, HOME, MARYA, openArena, SOFYA, TIMUR } from "./arena.fixture";

/**
 * A range of one day, with the same date at both ends, so that cityDuelAdjustment adds up nothing
 * from the days around it.
 */
const TODAY = { from: TEST_DATE, to: TEST_DATE };
const dayPath = (city = HOME) => `/api/work-day?city=${city}&date=${TEST_DATE}`;
/**
 * Leaves the stake out on purpose: each test adds a fixed sum or a percentage, and activateDirect
 * where nobody is to be asked.
 */
const CHALLENGE = { challengerCity: HOME, opponentCity: "primorsk", metric: "total_revenue", duelMode: "day" };

test("a final pays once and never changes, and the day's own figures and revision stay", async () => {
  const { server, get, post, pair, act, check, photoDuel, moved, closeDay, city } = openArena();
  // The cursor is taken after the read and before the pair is made, so the growth expected below
  // comes from the new duel and not from the reading.
  const [before, cursor] = [await get<WorkDayReply>("manager", dayPath()), city().cursor];
  const id = await pair(ANNA, TIMUR);
  expect(city().cursor).toBeGreaterThan(cursor);
  expect((await act(id, "finish")).body.status).toBe("settled");
  const { revision, finance } = await get<WorkDayReply>("manager", dayPath());
  // The cursor tells clients that something is new, but a duel must not count as an edit of the
  // day: its revision and finances stay as they were.
  expect([revision, finance]).toEqual([before.revision, before.finance]);
  const final = await photoDuel(id);
  expect(final).toMatchObject({
    winnerEmployeeId: ANNA,
    transfer: 500,
    participants: [{ revenue: 11400 }, { revenue: 7850 }],
  });
  expect(moved()).toEqual({ [ANNA]: 500, [TIMUR]: -500 });

  // With this check Timur would have 7850 + 9000 = 16850 against 11400 and would win, so a score
  // that is counted anew after the final shows up at once.
  check(TIMUR, 9000);
  for (const action of ["finish", "tiebreak", "approve"]) {
    expect((await act(id, action, { reason: "передумал", winnerEmployeeId: TIMUR })).status).toBe(409);
  }
  // Closing settles duels, so a second closing after a reopening is where a stake could be paid
  // twice.
  await closeDay();
  await post("owner", "/api/work-day/reopen", { city: HOME, date: TEST_DATE, reason: "сверка" });
  await closeDay();
  expect(await photoDuel(id)).toEqual(final);
  // 108 and 109 belong to another duel of the day, which the closing settled. Their 500 also
  // appears once after two closings.
  expect(moved()).toEqual({ [ANNA]: 500, [TIMUR]: -500, 108: 500, 109: -500 });
  const events = auditLog(server.world).filter(({ entity, entityId }) => entity === "duel" && entityId === id);
  // The refused commands and both closings leave no event on this duel.
  expect(events.map(({ action }) => action)).toEqual(["duel.create", "duel.finish"]);
});

test("a photographer has one money duel a day, and only a cancellation frees them", async () => {
  const { pair, act, create } = openArena();
  // A function, because the same terms are sent three times: only the state of Anna's earlier duel
  // can explain why the answers differ.
  const again = () => create({ participantAId: MARYA, participantBId: ANNA, stakeAmount: 500 });
  const first = await pair(ANNA, TIMUR);
  expect((await again()).body.code).toBe("DUEL_PARTICIPANT_BUSY");
  await act(first, "cancel", { reason: "дождь" });
  const second = await again();
  // A settled duel still takes up the day. Were it to free its players as a cancelled one does,
  // they could stake the same day's pay twice.
  await act(second.body.id, "finish");
  expect((await again()).body.code).toBe("DUEL_PARTICIPANT_BUSY");
});

// Each row is laid over a valid duel of Anna and Timur for 500, so the row alone causes the
// refusal. The statuses differ by reason: 400 for terms that are wrong in themselves, 404 for
// somebody who is not found, 409 for a clash with the state of things, 403 for a missing right.
test.each([
  [{ participantBId: ANNA }, 400],
  [{ participantBId: "110" }, 409],
  [{ participantBId: "201" }, 404],
  [{ participantEmployeeIds: [ANNA, TIMUR, MARYA, GLEB, SOFYA, "110"] }, 400],
  [{ stakeAmount: -500 }, 400],
  [{ stakeAmount: 1_000_001 }, 400],
  [{ participantAStakePercent: 10, participantBStakePercent: 90 }, 400],
  [{ durationMinutes: 14 }, 400],
  [{ startLocal: "12:00", endLocal: "13:00" }, 409],
  [{ endLocal: "18:50" }, 400],
  [{ date: "2026-07-15" }, 409],
  [{ crossCity: true, participantEmployeeIds: [ANNA, TIMUR] }, 403],
])("a duel with %j is refused with %i and leaves nothing", async (terms, status) => {
  const { server, create } = openArena();
  expect((await create({ participantAId: ANNA, participantBId: TIMUR, stakeAmount: 500, ...terms })).status).toBe(
    status,
  );
  // The log of the whole world is compared, not only that of duels, so a refusal has to come
  // before anything is recorded.
  expect(auditLog(server.world)).toEqual([]);
});

test("a window counts its own live checks to the second, and its end settles it at the next request", async () => {
  const { server, pair, check, wait, photoDuel, moved } = openArena();
  // Twelve seconds before the window begins, so these 5000 must not count.
  check(ANNA, 5000);
  wait(0.2);
  const id = await pair(ANNA, TIMUR, { stakeAmount: 300, durationMinutes: 30 });
  // Made at the very moment of the start, which still belongs to the window.
  check(TIMUR, 700);
  wait(10);
  check(ANNA, 500);
  // The stored check is changed in place. It stays within the window and raises voidedCount to 1,
  // but its 900 adds nothing to the takings.
  check(ANNA, 900).voided = { by: "", reason: "двойной", at: server.world.now() };
  // Anna has 500 and Timur 700. To lead she needs the gap of 200 and one unit more, 201, which is
  // 20_100 in hundredths.
  expect((await photoDuel(id))?.live).toMatchObject({ trailingSide: "a", neededToLeadMinor: 20_100 });
  // 10 + 20.1 minutes puts the clock six seconds past the end of the thirty, so the next check
  // comes too late to count.
  wait(20.1);
  check(ANNA, 5000);
  // No command ends this duel: the read itself finds the window over and settles it. Money is
  // therefore compared only afterwards.
  expect(await photoDuel(id)).toMatchObject({
    status: "settled",
    resultComposition: { participants: [{ totalRevenueMinor: 50_000, voidedCount: 1 }, { totalRevenueMinor: 70_000 }] },
  });
  // Had either of the checks for 5000 counted, Anna would have won and the signs would be the
  // other way round.
  expect(moved()).toEqual({ [ANNA]: -300, [TIMUR]: 300 });
});

test("a window named by the clock may run past midnight, and is not finished before it begins", async () => {
  const { pair, act, photoDuel } = openArena();
  // The length is null, so the 60 minutes expected below can come only from the two clock times.
  const id = await pair(ANNA, TIMUR, {
    stakeAmount: 300,
    startLocal: "23:30",
    endLocal: "00:30",
    durationMinutes: null,
  });
  // An end that is earlier on the clock than the start belongs to the next calendar day. 00:30
  // there is 21:30 UTC of the day before, as the city is three hours ahead.
  expect(await photoDuel(id)).toMatchObject({
    durationMinutes: 60,
    scheduledEndsAt: "2026-07-16T21:30:00.000Z",
    canFinish: false,
  });
  // To its end, as the countdown runs.
  expect((await photoDuel(id))?.live?.remainingSeconds).toBeGreaterThan(5 * 3600);
  // The command refuses what the flag canFinish already denies, so a client that ignores the flag
  // gets no further.
  expect((await act(id, "finish")).status).toBe(409);
});

test("a pair's percentage grows with the salary, a group's is fixed at the start", async () => {
  const { pair, create, act, check, photoDuel, moved } = openArena();
  const paired = await pair(ANNA, TIMUR, { participantAStakePercent: 10, participantBStakePercent: 10 });
  const group = (await create({ participantEmployeeIds: [SOFYA, GLEB, MARYA], stakePercent: 10 })).body.id;
  // Gives a tenth of each salary in the order of the participants, which is the stake at 10
  // percent. A salary that is not shown counts as 0.
  const tenths = async (id: string) =>
    (await photoDuel(id))?.participants.map(({ salary = 0 }) => Math.round(salary / 10)) ?? [];
  // Read before the checks below: Sofya's and Gleb's tenths are what the group must pay in the
  // end, while Timur's serves only for comparison.
  const [[, timurBefore = 0], [sofya = 0, gleb = 0]] = [await tenths(paired), await tenths(group)];
  check(TIMUR, 2000);
  check(GLEB, 1000);
  // Read again after his check, since the pair pays by the salary at the finish. Gleb's is
  // deliberately not read again, although his check raises his pay as well.
  const [, timur = 0] = await tenths(paired);
  await act(paired, "finish");
  await act(group, "finish");
  expect(timur).toBeGreaterThan(timurBefore);
  // The winner of a group collects every other stake, so Marya gets Sofya's and Gleb's together,
  // and each duel adds up to zero.
  expect(moved()).toEqual({ [ANNA]: timur, [TIMUR]: -timur, [MARYA]: sofya + gleb, [GLEB]: -gleb, [SOFYA]: -sofya });
  // The result is ordered by takings, not by entry: Marya was named last and stands first with
  // 4600.
  const inRankedOrder = (await photoDuel(group))?.resultComposition?.participants.map(
    (entry) => entry.totalRevenueMinor,
  );
  expect(inRankedOrder).toEqual([460_000, 375_000, 190_000]);
});

test("a tie moves nothing and stays a tie until one of its leaders is named with a reason", async () => {
  const { create, act, check, photoDuel, moved } = openArena();
  const { id } = (await create({ participantEmployeeIds: [MARYA, GLEB, SOFYA], stakeAmount: 5000 })).body;
  // Brings Gleb level with Marya at 4600: he starts from 2750, and 2750 + 1850 = 4600.
  check(GLEB, 1850);
  // The finish succeeds but names no winner. The status stays active and the score is frozen,
  // which is what isTied recognises.
  expect((await act(id, "finish")).body.status).toBe("active");
  // Comes after the freeze. Counted, it would lift Sofya above both leaders and make her a
  // possible winner.
  check(SOFYA, 9000);
  expect(await photoDuel(id)).toMatchObject({ tieNeedsDecision: true, canTiebreak: true, canFinish: true });
  expect((await act(id, "finish")).status).toBe(409);
  // Two separate refusals: Sofya has a reason but does not lead, and Gleb leads but comes without
  // a reason.
  expect((await act(id, "tiebreak", { winnerEmployeeId: SOFYA, reason: "жребий" })).status).toBe(422);
  expect((await act(id, "tiebreak", { winnerEmployeeId: GLEB })).status).toBe(422);
  expect(moved()).toEqual({});
  await act(id, "tiebreak", { winnerEmployeeId: GLEB, reason: "жребий" });
  // Three players at 5000 each: the named winner takes the other two stakes, 10_000, and keeps
  // their own.
  expect(moved()).toEqual({ [GLEB]: 10_000, [MARYA]: -5000, [SOFYA]: -5000 });
  // A stake may exceed the day's pay. Sofya earned 475, so 5000 - 475 = 4525 remains as a debt,
  // and her pay after losing is the same figure below zero.
  expect((await photoDuel(id))?.participants[2]).toMatchObject({ salary: 475, stakeDebt: 4525, loseSalary: -4525 });
});

test("closing a day cancels what waits; a duel across cities is settled by the last day and paid in both", async () => {
  const { get, create, closeDay, photoDuel, moved } = openArena();
  const { items } = await get<DuelCandidatesReply>("owner", "/api/work-day/duels/participants?scope=network");
  // Picks the first free employee of the city from the candidates. The owner sends it, since a
  // manager is refused a duel across cities.
  const across = (city: string) => {
    const participantEmployeeIds = [ANNA, items.find((item) => item.city === city)?.employee_id];
    return create({ crossCity: true, participantEmployeeIds, stakeAmount: 400 }, "owner");
  };
  expect((await across("aksai")).body.error).toBe("Выбери города с одинаковой валютой");
  const { id } = (await across("primorsk")).body;
  const rival = (await photoDuel(id))?.participants[1];
  // A rival from another city is shown without a salary, and this reader may not end the duel for
  // both cities.
  expect([rival?.networkPublic, rival?.salary, (await photoDuel(id))?.canFinish]).toEqual([true, undefined, false]);

  await closeDay();
  const { duels } = await get<WorkDayReply>("manager", dayPath());
  // Newest first: the duel across cities still waits for the other day, the one nobody had started
  // is cancelled, and the one that was running is settled.
  expect(duels.map(({ status }) => status)).toEqual(["active", "cancelled", "settled"]);
  await closeDay("primorsk");
  // The closing of the second city is the last one, so it settles the duel. Each city books its
  // own side: 400 gained here, 400 lost there.
  expect([moved()[ANNA], moved("primorsk")]).toEqual([400, { [rival?.employeeId ?? ""]: -400 }]);
});

test("nobody pays a stake for a day on which their exit was deleted", async () => {
  const { pair, act, check, wait, photoDuel, moved, city } = openArena();
  const id = await pair(ANNA, TIMUR, { stakeAmount: 500, durationMinutes: 30 });
  // A second case beside the running one: its score is already frozen as a tie when the exit
  // disappears, so the shift has to be checked again at the decision.
  const tied = await pair(MARYA, GLEB);
  check(GLEB, 1850);
  expect((await act(tied, "finish")).body.status).toBe("active");
  // Marks the exits as deleted directly in the records, one player from each duel, so that no
  // route can react to the deletion before the commands do.
  for (const exit of dayOf(city(), TEST_DATE).shifts)
    if ([TIMUR, MARYA].some((who) => who === exit.fields.employee_id))
      exit.cancelled = { by: "", reason: "чужой выход", at: 0 };
  const refusal = { status: 409, body: { code: "DUEL_NOT_ON_SHIFT" } };
  expect(await act(id, "finish")).toMatchObject(refusal);
  expect(await act(tied, "tiebreak", { winnerEmployeeId: GLEB, reason: "жребий" })).toMatchObject(refusal);
  // A refused finish changes nothing: the duel goes on until its window ends.
  expect((await photoDuel(id))?.status).toBe("active");
  wait(31);
  // The read comes first in the list because it is what handles the window that ended a minute
  // ago. The duel then drops out of the reply, and no stake has been moved.
  expect([await photoDuel(id), moved()]).toEqual([undefined, {}]);
});

test("a final that rests on a mistake is called off with a reason, until its month is closed", async () => {
  const { server, pair, act, photoDuel, moved, post } = openArena();
  const id = await pair(ANNA, TIMUR);
  await act(id, "finish");
  expect((await act(id, "cancel")).status).toBe(422);
  // Cancelling a final gives money back, which a closed month forbids just as it forbids paying.
  // The flag canCancel follows the same rule.
  lockMonth(server.world, TEST_DATE);
  const late = await act(id, "cancel", { reason: "лишний ноль" });
  expect([late.body.code, (await photoDuel(id))?.canCancel]).toEqual(["MONEY_LOCKED", false]);
  expect((await post("owner", "/api/dir/month-closure/reopen", { month: TEST_DATE.slice(0, 7) })).status).toBe(200);
  expect((await photoDuel(id))?.canCancel).toBe(true);
  expect((await act(id, "cancel", { reason: "лишний ноль" })).body.status).toBe("cancelled");
  // The cancellation takes both postings back, so nothing remains, not even entries of zero.
  expect(moved()).toEqual({});
  // Both players are free again: the same pair can duel on the same day and settle.
  expect((await act(await pair(ANNA, TIMUR), "finish")).body.status).toBe("settled");
});

test("a leader who was paid by a final that is called off later gets that much less the next time", async () => {
  const { post, get, check, closeDay, city } = openArena();
  // Reads the payroll anew at each call, because the amounts change between the calls. A missing
  // city fails the test here instead of passing as undefined.
  const row = async () => {
    const { byCity } = await get<DirectorPayrollReply>("owner", "/api/dir-payroll?month=2026-07");
    return byCity.find((each) => each.city === HOME) ?? expect.unreachable();
  };
  const terms = { ...CHALLENGE, stakeAmount: 500, activateDirect: true };
  const { id } = (await post("owner", "/api/work-day/city-duels", terms)).body;
  check(ANNA, 90_000);
  for (const code of [HOME, "primorsk"]) {
    // Empties the stored plan in place, since planOf hands out the list that the closing will
    // read.
    planOf(city(code), TEST_DATE).rows.length = 0;
    await closeDay(code);
  }
  // Taken after both closings, so it already includes the 500 won. The payment has to name the
  // amount that the payroll shows.
  const expectedAmountMinor = (await row()).leaderSalaryDays?.find(({ date }) => date === TEST_DATE)?.salaryMinor;
  const payment = { city: HOME, date: TEST_DATE, paid: true, expectedAmountMinor };
  expect((await post("owner", "/api/director/city-leader-salary/mark", payment)).status).toBe(200);
  const { leaderSalaryDueMinor: due = 0 } = await row();
  await post("owner", `/api/work-day/city-duels/${id}/action`, { action: "cancel", reason: "лишний ноль" });
  // The payment stays as it was made. What the leader still has coming falls by the stake of 500,
  // which is 50_000 in hundredths.
  expect((await row()).leaderSalaryDueMinor).toBe(due - 50_000);
});

test("an exit that is removed after the closing calls its duel off with the next one", async () => {
  const { server, pair, closeDay, post, moved, city } = openArena();
  planOf(city(), TEST_DATE).rows.length = 0;
  await pair(ANNA, TIMUR);
  await closeDay();
  expect(moved()).toMatchObject({ [ANNA]: 500, [TIMUR]: -500 });
  await post("owner", "/api/work-day/reopen", { city: HOME, date: TEST_DATE, reason: "его не было" });
  const { shifts } = (await server.api("owner").get<WorkDayReply>(dayPath())).body;
  const exit = shifts.find(({ employee_id }) => employee_id === TIMUR);
  const onShift = shifts.map(({ employee_id }) => employee_id);
  // The replacement must be active and not yet out that day, or the exit would go to somebody who
  // already has one.
  const other = city().employees.find(({ id, status }) => status === "active" && !onShift.includes(id));
  const present = { employee_id: other?.id, employee_name: other?.fullName, reason: "выходил другой" };
  // Keeps the exit and its id but gives it to another employee, so Timur no longer has a shift
  // under the duel that was already paid.
  const given = await post("owner", "/api/work-day/shift", { city: HOME, date: TEST_DATE, id: exit?.id, ...present });
  expect(given.status).toBe(200);
  await closeDay();
  // Looks for these two only, because the other duels of the day may rightly leave their own
  // entries in moved.
  expect(Object.keys(moved()).filter((who) => who === ANNA || who === TIMUR)).toEqual([]);
});

test("a tie stays in the arena until somebody decides it, and holds back the leaders' pay by its name", async () => {
  const { server, post, get, wait, city, closeDay } = openArena();
  const cities = [HOME, "primorsk"];
  // Leaves each city a single exit with takings of 20_000 and no checks, so both end level
  // whatever the fixture had put there.
  for (const code of cities) {
    planOf(city(code), TEST_DATE).rows.length = 0;
    const day = dayOf(city(code), TEST_DATE);
    const [exit] = day.shifts;
    if (!exit) throw new Error("nobody is out");
    Object.assign(exit, { sales: [], fields: { ...exit.fields, revenue: 20_000 } });
    Object.assign(day, { shifts: [exit], checks: [] });
  }
  const terms = { ...CHALLENGE, stakeAmount: 500, activateDirect: true };
  const { id } = (await post("owner", "/api/work-day/city-duels", terms)).body;
  for (const code of cities) await closeDay(code);
  // Three days later, the 19th. The list below is asked for that date, and networkReply still
  // includes the duel because a tie of an earlier date stays in.
  wait(3 * 24 * 60);
  const list = await get<ArenaNetworkReply>("owner", `/api/work-day/duels?scope=network&date=2026-07-19&city=${HOME}`);
  const tie = list.city.find((duel) => duel.id === id);
  expect(tie).toMatchObject({ date: TEST_DATE, awaitingTiebreak: true, canTiebreak: true, canCancel: true });
  const payroll = await get<DirectorPayrollReply>("owner", "/api/dir-payroll?month=2026-07");
  // Keeps only the days that a duel holds back, each with the names of the duels behind it.
  const heldBack = payroll.byCity.flatMap(({ leaderSalaryDays = [] }) =>
    leaderSalaryDays.flatMap(({ date, blockedByDuels }) => (blockedByDuels ? [[date, blockedByDuels]] : [])),
  );
  // Sorted as text, so that the order of the cities in the payroll does not matter. Приморск waits
  // for two duels, Северогорск for one.
  expect(heldBack.sort()).toEqual([
    [TEST_DATE, "Приморск · Заречье; Северогорск · Приморск"],
    [TEST_DATE, "Северогорск · Приморск"],
  ]);

  // Once its month is closed it moves no money any more, but holds nothing back for ever either.
  lockMonth(server.world, TEST_DATE);
  const act = (action: string) =>
    post("owner", `/api/work-day/city-duels/${id}/action`, { action, winnerCity: HOME, reason: "жребий" });
  // The tiebreak has to be tried first, since a cancelled duel is no longer a tie. Cancelling is
  // allowed in a closed month here because a tie has paid nothing that would have to come back.
  expect([(await act("tiebreak")).body.code, (await act("cancel")).body.status]).toEqual(["MONEY_LOCKED", "cancelled"]);
});

test("a duel of cities ends with the leadership of whoever staked on it", async () => {
  const { server, get, post, cityDuel, city, closeDay } = openArena();
  const terms = { ...CHALLENGE, stakeAmount: 500, activateDirect: true };
  const { id, status } = (await post("owner", "/api/work-day/city-duels", terms)).body;
  expect([status, (await cityDuel(id))?.status]).toEqual(["active", "active"]);
  // Puts another account at the head of the city directly in the records, so it is the next read
  // that has to notice the change.
  leadershipOf(city()).accountId = server.world.accounts.find(({ login }) => login === "admin")?.id;
  const { items } = await get<CityDuelsReply>("owner", `/api/work-day/city-duels?city=${HOME}&date=${TEST_DATE}`);
  expect(items.find((duel) => duel.id === id)).toMatchObject({
    status: "cancelled",
    cancelReason: "Руководитель города сменился",
  });
  for (const code of [HOME, "primorsk"]) await closeDay(code);
  // Both days are closed after the cancellation, and the closing must not bring the stake back to
  // life.
  expect(cityDuelAdjustment(city(), TODAY)).toBe(0);
});

test("a day whose duel of cities is decided goes to whoever staked it, although another leads the city by its end", async () => {
  const { server, post, city, closeDay, check } = openArena();
  const terms = { ...CHALLENGE, stakeAmount: 500, activateDirect: true };
  const { id } = (await post("owner", "/api/work-day/city-duels", terms)).body;
  check(ANNA, 90_000);
  // The duel is decided before the leader changes, unlike in the test above, so it stands and ties
  // the day to whoever staked.
  const final = await post("owner", `/api/work-day/city-duels/${id}/action`, { action: "finish", reason: "пора" });
  expect(final.body.status).toBe("settled");
  const admin = server.account("admin");
  expect((await post("owner", "/api/director/city-leader", { city: HOME, tgId: String(admin.id) })).status).toBe(200);
  await closeDay();
  // The closing writes down the leader who staked, not the account that was appointed a moment
  // before.
  expect(dayOf(city(), TEST_DATE).closedWith?.leader).toEqual({ id: 3, fullName: "Ольга Громова" });
  // So whoever opens it again is not asked about another leader.
  const reopening = { city: HOME, date: TEST_DATE, reason: "забыли чек", terms: "ask" };
  expect((await post("owner", "/api/work-day/reopen", reopening)).status).toBe(200);
});

test("an archived city's duel is called off, so that it does not hold back the rival leader's salary", async () => {
  const { server, post, get, city } = openArena();
  // Clears what would otherwise keep the city from being archived, so that the duel made below is
  // the only thing still open.
  await settleCity(server, "primorsk");
  // Nobody has worked there today, so no day stands in the archive's way, and none is ever closed.
  Object.assign(dayOf(city("primorsk"), TEST_DATE), { shifts: [], closedWith: undefined });
  const terms = { ...CHALLENGE, stakeAmount: 500, activateDirect: true };
  const { id, status } = (await post("owner", "/api/work-day/city-duels", terms)).body;
  expect(status).toBe("active");
  expect((await archiveCity(server, "primorsk")).status).toBe(200);
  const { items } = await get<CityDuelsReply>("owner", `/api/work-day/city-duels?city=${HOME}&date=${TEST_DATE}`);
  expect(items.find((duel) => duel.id === id)).toMatchObject({ status: "cancelled" });
});

test("a duel against a city that was archived after its day had been closed can still be ended", async () => {
  const { server, post } = openArena();
  // The archived city takes the first side here, by overriding both names from CHALLENGE, so
  // ending the duel must work with it in that place.
  const terms = {
    ...CHALLENGE,
    challengerCity: "primorsk",
    opponentCity: HOME,
    stakeAmount: 500,
    activateDirect: true,
  };
  const { id } = (await post("owner", "/api/work-day/city-duels", terms)).body;
  expect((await archiveCity(server, "primorsk")).status).toBe(200);
  const finish = { action: "finish", reason: "город закрыт" };
  const { status, body } = await post("owner", `/api/work-day/city-duels/${id}/action`, finish);
  expect([status, body.status]).toEqual([200, "settled"]);
});

test("nobody plays again against a city that was archived since: the duel would never end", async () => {
  const { server, post, wait } = openArena();
  const { id } = (await post("owner", "/api/work-day/city-duels", { ...CHALLENGE, stakeAmount: 500 })).body;
  expect((await archiveCity(server, "primorsk")).status).toBe(200);
  // Moves on to the next day, so that the rematch is not refused over the day of the first duel
  // and only the archived city stands in its way.
  wait(24 * 60);
  const again = await post("owner", "/api/work-day/duels/rematch", { duelId: id, kind: "city", activateDirect: true });
  expect([again.status, again.body.code]).toEqual([409, "CITY_ARCHIVED"]);
});

test("a day that has passed but was left open takes no new duel: its takings are known", async () => {
  const { create, city } = openArena();
  // Opens the past day again in the records. The refusal then rests on the date alone and not on a
  // closed day.
  dayOf(city(), "2026-07-15").closedWith = undefined;
  // Takes people who really were on shift that day, so the refusal cannot be about their absence.
  const ids = dayOf(city(), "2026-07-15").shifts.map(({ fields }) => fields.employee_id);
  const late = await create({ date: "2026-07-15", participantAId: ids[0], participantBId: ids[1], stakeAmount: 500 });
  expect(late.body.code).toBe("DUEL_DAY_PASSED");
});

test("a frozen month keeps a duel from moving money", async () => {
  const { server, pair, act, wait, photoDuel, moved } = openArena();
  const id = await pair(ANNA, TIMUR, { stakeAmount: 500, startLocal: "17:00", durationMinutes: 120 });
  lockMonth(server.world, TEST_DATE);
  expect((await act(id, "finish")).body.code).toBe("MONEY_LOCKED");
  wait(60);
  // The later read must not do what the command was refused: the duel stays active and moves no
  // money.
  expect([(await photoDuel(id))?.status, moved()]).toEqual(["active", {}]);
});

test("cities start when their leaders agree, stake equal sums from the smaller share, and hide each other's pay", async () => {
  const { get, post, cityDuel, city, closeDay, check } = openArena();
  const terms = { ...CHALLENGE, stakeMode: "percentage", stakePercent: 10 };
  const send = (login: string, more = {}) => post(login, "/api/work-day/city-duels", { ...terms, ...more });
  expect((await send("manager", { activateDirect: true })).status).toBe(403);
  expect((await send("manager", { opponentCity: "kedrovsk" })).body.code).toBe("DUEL_NO_LEADER");
  const { id } = (await send("manager")).body;
  // The same two cities the other way round count as the same duel, and one that still waits for a
  // "yes" is already live.
  expect((await send("admin", { challengerCity: "primorsk", opponentCity: HOME })).body.code).toBe("DUEL_ALREADY_LIVE");
  const act = (login: string, action: string) =>
    post(login, `/api/work-day/city-duels/${id}/action`, { action, reason: "пора" });
  // The sender agreed by sending, so confirming again adds nothing and the rival's answer is still
  // awaited. An account that leads neither side is refused.
  expect([(await act("manager", "confirm")).body.status, (await act("regional", "confirm")).status]).toEqual([
    "pending",
    403,
  ]);
  expect((await act("admin", "confirm")).body.status).toBe("active");

  const finances = await Promise.all(
    [HOME, "primorsk"].map(async (code) => (await get<WorkDayReply>("owner", dayPath(code))).finance),
  );
  // Both cities stake the same sum, a tenth of the smaller share: shares of 4000 and 3000 would
  // give 300 each.
  const stake = Math.round(Math.min(...finances.map(({ adminShare }) => adminShare)) / 10);
  const seen = await cityDuel(id);
  // The rival's takings and the common stake are open, but the share behind them is shown only for
  // the reader's own city.
  expect(seen?.participants.map((side) => [side.revenue, side.stakeAmount, side.salaryPrivate?.salaryBase])).toEqual([
    [finances[0]?.oborot, stake, finances[0]?.adminShare],
    [finances[1]?.oborot, stake, undefined],
  ]);
  expect([seen?.canFinish, (await act("manager", "finish")).status, (await act("admin", "cancel")).status]).toEqual([
    false,
    403,
    403,
  ]);

  // The rival watches another city's cursor, which has to move when a check here changes the
  // score, or that screen would go stale.
  const rivalsCursor = () => get("admin", "/api/live-cursor?city=primorsk");
  const cursorBefore = await rivalsCursor();
  check(ANNA, 90_000);
  expect(await rivalsCursor()).not.toEqual(cursorBefore);
  await closeDay("primorsk");
  expect((await cityDuel(id))?.status).toBe("active");
  await closeDay();
  // The 90_000 raised the winner's share long after the start, yet the stake is still the sum
  // fixed when the duel became active.
  expect([HOME, "primorsk"].map((code) => cityDuelAdjustment(city(code), TODAY))).toEqual([stake, -stake]);
});

test("leaders of a group stake a share of their own pay each, and learn no other's", async () => {
  const { server, get, post, cityDuel } = openArena();
  const cities = server.world.cities.filter(({ currencyCode }) => currencyCode === "RUB").slice(0, 2);
  const codes = cities.map(({ code }) => code);
  const terms = { metric: "total_revenue", stakeMode: "percentage", stakePercent: 10, duelMode: "day" };
  // A list of participantCityCodes makes a group even with two cities, and there each side stakes
  // from its own share.
  const { id } = (await post("manager", "/api/work-day/city-duels", { ...terms, participantCityCodes: codes })).body;
  expect((await post("admin", `/api/work-day/city-duels/${id}/action`, { action: "confirm" })).body.status).toBe(
    "active",
  );
  const days = await Promise.all(codes.map((code) => get<WorkDayReply>("owner", dayPath(code))));
  const [own = 0] = days.map(({ finance }) => Math.round(finance.adminShare / 10));
  // The rival's stake is left out because it would give the pay away: at 10 percent, a stake of
  // 400 means a share of 4000.
  expect((await cityDuel(id))?.participants.map(({ stakeAmount }) => stakeAmount)).toEqual([own, undefined]);
});

test("a share of nothing is no stake: the duel does not start before there is something to share", async () => {
  const { city, post, cityDuel } = openArena();
  const terms = { ...CHALLENGE, stakeMode: "percentage", stakePercent: 10 };
  const { id } = (await post("manager", "/api/work-day/city-duels", terms)).body;
  // Without shifts the city has no share, and a tenth of nothing is 0.
  Object.assign(dayOf(city("primorsk"), TEST_DATE), { shifts: [], checks: [] });
  const confirmed = await post("admin", `/api/work-day/city-duels/${id}/action`, { action: "confirm" });
  expect([confirmed.status, confirmed.body.code]).toEqual([409, "DUEL_STAKE_EMPTY"]);
  // The refused "yes" is not kept either. The rival can confirm again once there are takings, and
  // only the sender's agreement stands.
  expect((await cityDuel(id))?.participants.map((side) => side.confirmed)).toEqual([true, false]);
});

test("who is added after a window began does not count for their city", async () => {
  const { city, post, cityDuel, check } = openArena();
  const terms = { ...CHALLENGE, stakeAmount: 500, duelMode: "timed", durationMinutes: 60 };
  const { id } = (await post("manager", "/api/work-day/city-duels", terms)).body;
  // The window and the list of who counts both begin with this confirmation, so it must come
  // before the newcomer's check.
  await post("admin", `/api/work-day/city-duels/${id}/action`, { action: "confirm" });
  const score = async () => (await cityDuel(id))?.participants.map(({ revenue, exits }) => [revenue, exits])[0];
  check(ANNA, 700);
  const onShift = new Set(dayOf(city(), TEST_DATE).shifts.map(({ fields }) => fields.employee_id));
  const newcomer = city().employees.find((employee) => !onShift.has(employee.id))?.id ?? "";
  check(newcomer, 900);
  // Makes sure that the check was really stored. Without this, the score below would also hold if
  // nothing had been added.
  expect(dayOf(city(), TEST_DATE).checks.filter(({ employeeId }) => employeeId === newcomer)).toHaveLength(1);
  // 700 and one exit, not 1600 and two: the newcomer works for the city but not for its duel.
  expect(await score()).toEqual([700, 1]);
});

test("a direct start agrees for the sender's own cities only", async () => {
  const { server, post, cityDuel } = openArena();
  const approver = server.world.accounts.find(({ login }) => login === "admin");
  // Grants the right to start directly, so that what differs between the two duels is only whose
  // city the opponent is.
  Object.assign(approver?.rights ?? {}, { can_approve: true });
  const start = (opponentCity: string) =>
    post("admin", "/api/work-day/city-duels", { ...CHALLENGE, opponentCity, stakeAmount: 500, activateDirect: true });
  expect((await start("primorsk")).body.status).toBe("active");
  const { id, status } = (await start(server.world.cities[2]?.code ?? "")).body;
  const confirmed = (await cityDuel(id))?.participants.map((side) => side.confirmed);
  // The direct start speaks for the sender's side alone, and the duel waits for the other leader
  // like any ordinary challenge.
  expect([status, confirmed]).toEqual(["pending", [true, false]]);
});

test("another city's duels come without flags and salaries, and an observer has no flags at all", async () => {
  const { network, act } = openArena();
  const { photo, city } = await network();
  const foreign = [...photo, ...city].filter(({ readOnlyNetwork }) => readOnlyNetwork);
  // One duel of each kind has to be there, otherwise the search for forbidden fields below would
  // pass on an empty list.
  expect(foreign.map(({ kind }) => kind).sort()).toEqual(["city_pair", "photo_group", "photo_pair"]);
  // Searching the text finds a flag or a salary at any depth, including in the participants.
  expect(JSON.stringify(foreign)).not.toMatch(/"can\w+":true|"(salary|winSalary|salaryPrivate)"/);
  // Hiding the flag is not enough: the command itself is refused too. The first foreign duel is a
  // photographers' one, since photo comes first in the list.
  expect((await act(foreign[0]?.id ?? "", "cancel", { reason: "чужая" })).status).toBe(403);
  expect(JSON.stringify(await network("observer", "primorsk"))).not.toMatch(/"can\w+":true/);
});

test("a waiting command starts one duel however often it arrives, and none once its day has passed", async () => {
  const { get, post, wait, network, pair } = openArena();
  // Supplies what a waiting command carries along: who sent it and the state of the days that it
  // was based on.
  const read = await get<CityDuelsReply>("manager", `/api/work-day/city-duels?city=${HOME}&date=${TEST_DATE}`);
  // The keys depend on the name given, so copies with the same name are one command and another
  // name is a new one.
  const send = (path: string, kind: string, key: string, body: object) =>
    post("manager", path, {
      ...body,
      offlineProtocol: 3,
      offlineOperation: "arena.command",
      clientKey: `arena:${key}`,
      entityKey: `arena-create:${kind}:${key}`,
      expectedActor: read.offlineOperations.actor,
      expectedCity: HOME,
      expectedCurrent: { schema: 1, kind, days: read.offlineArenaDays },
    });
  const terms = { city: HOME, date: TEST_DATE, participantAId: ANNA, participantBId: TIMUR, stakeAmount: 500 };
  // Changes the day between the read and the sending. A duel of other people must not outdate the
  // command.
  await pair(MARYA, GLEB);
  const copies = await Promise.all([1, 2, 3].map(() => send("/api/work-day/duels", "photo_pair", "first", terms)));
  // Every copy gets the answer of the first, with the same id, instead of a refusal because the
  // players are busy.
  expect(copies.map(({ body }) => body)).toEqual(Array(3).fill({ ...copies[0]?.body, status: "active" }));
  expect((await network()).photo.filter(({ participants }) => participants[0]?.employeeId === ANNA)).toHaveLength(1);

  wait(24 * 60);
  // A new key, so this is no repetition, but it still carries the days read yesterday. It is
  // refused and not moved to the new day.
  const late = await send("/api/work-day/city-duels", "city_pair", "second", { ...CHALLENGE, stakeAmount: 500 });
  expect(late.body.code).toBe("DUEL_DAY_PASSED");
});
