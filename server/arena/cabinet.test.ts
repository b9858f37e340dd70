import { expect, test } from "vitest";
import type { ArenaMetricsReply } from "../../contracts/arena";
import type { ArenaPracticeReply, PortalDuelsReply } from "../../contracts/portal-duels";
import { TEST_DATE } from "../in-process";
import { dayOf } from "../workday/days";
import { ANNA, GLEB, HOME, MARYA, openArena, TIMUR } from "./arena.fixture";

function openCabinets() {
  const arena = openArena();
  const practice = (login: string) => arena.get<ArenaPracticeReply>(login, "/api/my/arena-practice");
  return {
    ...arena,
    practice,
    centre: (login: string, query = "") => arena.get<PortalDuelsReply>(login, `/api/my/duels${query}`),
    challenge: (opponentEmployeeId: string, more = {}) =>
      arena.post("photographer", "/api/my/duels", {
        date: TEST_DATE,
        opponentEmployeeId,
        durationMinutes: 30,
        stakeAmount: 700,
        ...more,
      }),
    invite: () =>
      arena.post("photographer", "/api/my/arena-practice", { opponentEmployeeId: TIMUR, durationMinutes: 30 }),
    async answer(login: string, action: string) {
      const { current, pending, results } = await practice(login);
      const match = current ?? pending[0] ?? results[0];
      return (
        await arena.post(login, "/api/my/arena-practice/action", {
          matchId: match?.id,
          action,
          expectedRevision: match?.revision,
        })
      ).status;
    },
  };
}

test("a challenge starts only with the opponent's yes, and its window opens then", async () => {
  const { challenge, post, centre, wait, check, moved } = openCabinets();
  const { id } = (await challenge(TIMUR)).body;
  const answer = (login: string, action: string) => post(login, `/api/my/duels/${id}/${action}`);
  expect([
    (await answer("photographer", "confirm")).body.status,
    (await answer("photographer", "approve")).status,
  ]).toEqual(["pending", 403]);
  check(ANNA, 3000);
  wait(45);
  expect((await answer("photographer2", "confirm")).body.status).toBe("active");
  check(TIMUR, 500);
  wait(30);
  const { duel } = await centre("photographer2");
  expect([duel?.winnerEmployeeId, moved()]).toEqual([TIMUR, { [ANNA]: -700, [TIMUR]: 700 }]);
  expect(duel?.participants.map((side) => "salary" in side)).toEqual([false, true]);
});

test("a colleague approves from level Ш up, and never a match against somebody who has gone home", async () => {
  const { challenge, post, centre, city, get } = openCabinets();
  const { id } = (await challenge(MARYA)).body;
  const approve = async (duelId: string) => (await post("photographer2", `/api/my/duels/${duelId}/approve`)).status;
  const [seeded] = (await centre("photographer2")).moderationDuels;
  expect(JSON.stringify(seeded)).not.toMatch(/salary/i);
  expect(await approve(seeded?.id ?? "")).toBe(200);

  const { shifts } = await get<{ shifts: { id: string; employee_id: string }[] }>(
    "manager",
    `/api/work-day?city=${HOME}&date=${TEST_DATE}`,
  );
  const shift = shifts.find(({ employee_id }) => employee_id === MARYA);
  await post("manager", "/api/work-day/shift", { ...shift, city: HOME, date: TEST_DATE, end_time: "18:40" });
  expect(await approve(id)).toBe(409);
  Object.assign(city().employees[1] ?? {}, { level: "N" });
  expect([await approve(id), (await centre("photographer2")).moderationDuels]).toEqual([403, []]);
});

test("a challenge is not accepted once the other has gone home, nor once its day is over", async () => {
  const { challenge, post, centre, wait, act, photoDuel, city, moved } = openCabinets();
  const { id } = (await challenge(TIMUR, { durationMinutes: null })).body;
  const accept = async () => (await post("photographer2", `/api/my/duels/${id}/confirm`)).body;
  const own = dayOf(city(), TEST_DATE).shifts.find(({ fields }) => fields.employee_id === ANNA);
  Object.assign(own?.fields ?? {}, { end_time: "18:40" });
  expect(await accept()).toMatchObject({ error: expect.stringContaining("смена уже закончена"), conflict: true });
  Object.assign(own?.fields ?? {}, { end_time: "" });
  expect((await photoDuel(id))?.canApprove).toBe(true);

  wait(24 * 60);
  expect([(await accept()).ok, (await act(id, "approve")).status, (await photoDuel(id))?.canApprove]).toEqual([
    false,
    409,
    false,
  ]);
  expect([(await centre("photographer2")).duel, moved()]).toEqual([null, {}]);
});

test("an end that was entered in advance keeps nobody from a match before it has come", async () => {
  const { challenge, post, centre, practice, city, wait } = openCabinets();
  for (const { fields } of dayOf(city(), TEST_DATE).shifts) fields.end_time = "21:00";
  expect([
    (await centre("photographer")).eligibleOpponents.length > 0,
    (await practice("photographer")).available,
  ]).toEqual([true, true]);
  const { id } = (await challenge(TIMUR)).body;
  expect((await post("photographer2", `/api/my/duels/${id}/confirm`)).body.status).toBe("active");
  wait(150);
  expect([(await centre("photographer")).eligibleOpponents, (await practice("photographer")).available]).toEqual([
    [],
    false,
  ]);
});

test("a challenge repeated after a cancelled one stands on another day token", async () => {
  const { challenge, centre, act } = openCabinets();
  const before = await centre("photographer");
  await act((await challenge(GLEB)).body.id, "cancel", { reason: "ошибка" });
  const after = await centre("photographer");
  expect([after.duel, after.eligibleOpponents]).toEqual([null, before.eligibleOpponents]);
  expect(after.offlineArenaDays).not.toEqual(before.offlineArenaDays);
  expect((await challenge(GLEB, { date: "2026-07-15" })).body.code).toBe("DUEL_DAY_PASSED");
});

test("a preview shows the cabinet's own salary only and offers nothing", async () => {
  const { centre, pair } = openCabinets();
  await pair(ANNA, TIMUR, { participantAStakePercent: 10, participantBStakePercent: 10 });
  const preview = await centre("owner", `?as=${ANNA}`);
  expect(preview.duel?.participants.map((side) => ["salary" in side, "stakeAmount" in side])).toEqual([
    [true, true],
    [false, false],
  ]);
  expect(preview.offlineOperations.readOnly).toBe(true);
  expect(JSON.stringify(preview)).not.toMatch(/"can\w+":true/);
});

test("a practice counts checks for half an hour after its acceptance, moves no money, and shows in the funnel", async () => {
  const { invite, answer, practice, wait, check, moved, post, get, city } = openCabinets();
  const { cursor } = city();
  await post("photographer", "/api/my/arena-events", { event: "arena_view", mode: "practice" });
  expect(city().cursor).toBe(cursor);
  wait(2);
  await invite();
  expect([
    (await invite()).status,
    await answer("photographer", "accept"),
    await answer("photographer2", "accept"),
  ]).toEqual([409, 409, 200]);
  for (const [employee, amount] of [
    [ANNA, 9000],
    [TIMUR, 100],
    [TIMUR, 100],
  ] as const)
    check(employee, amount);
  expect(await answer("photographer", "finish")).toBe(409);
  wait(31);
  check(ANNA, 100);
  expect(await answer("photographer", "finish")).toBe(200);
  expect(await practice("photographer")).toMatchObject({
    available: true,
    results: [{ winnerEmployeeId: TIMUR, participants: [{ score: 1 }, { score: 2 }] }],
  });
  expect(moved()).toEqual({});

  await invite();
  wait(15);
  expect([await answer("photographer2", "accept"), (await practice("photographer2")).results[0]?.status]).toEqual([
    409,
    "expired",
  ]);
  const metrics = await get<ArenaMetricsReply>("manager", `/api/work-day/arena-metrics?city=${HOME}`);
  expect(metrics.weeklyReach.viewedPhotographers).toBe(1);
  expect(metrics.practice.self).toMatchObject({
    viewers: 1,
    created: 2,
    firstViewConversions: 1,
    started: 1,
    finished: 1,
    cancelled: 1,
    voluntaryReturn7Days: { eligible: 0, rate: null, pendingObservation: 2 },
  });
});
