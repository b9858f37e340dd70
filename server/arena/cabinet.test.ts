/*
 * Plays duels and practice matches from the photographers' own cabinets, with the manager and the
 * owner stepping in where a test needs them. The login `photographer` stands for ANNA and
 * `photographer2` for TIMUR. Tests send a challenge or an invitation, move the clock, deliver
 * checks, and then compare what each side sees with the money moved.
 */
import { expect, test } from "vitest";
import type { ArenaMetricsReply } from "../../contracts/arena";
import type { ArenaPracticeReply, PortalDuelsReply } from "../../contracts/portal-duels";
import type { PortalEarningsLive } from "../../contracts/portal-today";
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
    // Sent by ANNA, for 30 minutes and a stake of 700; `more` comes last and can replace any of
    // these.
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
    // Reads the match anew for each answer, so the revision sent is the current one. With nothing
    // running or pending it falls back to the first result, which lets a test answer a match that
    // has already expired.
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
  // The sender can neither accept the challenge nor approve it: one leaves it pending, the other
  // is refused.
  expect([
    (await answer("photographer", "confirm")).body.status,
    (await answer("photographer", "approve")).status,
  ]).toEqual(["pending", 409]);
  // This check falls before the acceptance and must not count. The 45 minutes are longer than the
  // duel itself, so a window opened at the sending would be over by now.
  check(ANNA, 3000);
  wait(45);
  expect((await answer("photographer2", "confirm")).body.status).toBe("active");
  check(TIMUR, 500);
  wait(30);
  const { duel } = await centre("photographer2");
  // TIMUR wins with 500 against nothing, though ANNA took 3000 earlier, and the stake passes from
  // her to him.
  expect([duel?.winnerEmployeeId, moved()]).toEqual([TIMUR, { [ANNA]: -700, [TIMUR]: 700 }]);
  // A side's salary goes only to its owner, here the second participant.
  expect(duel?.participants.map((side) => "salary" in side)).toEqual([false, true]);
});

// TIMUR is no party to this challenge: he can't approve it and isn't shown it for moderation. The
// manager can't finish what has not begun, but his approval starts it without the opponent's own
// yes.
test("nobody's money is staked on a colleague's word, but on a manager's", async () => {
  const { challenge, post, centre, act, moved } = openCabinets();
  const { id } = (await challenge(MARYA, { stakeAmount: 30_000 })).body;
  expect((await post("photographer2", `/api/my/duels/${id}/approve`)).status).toBe(409);
  expect((await centre("photographer2")).moderationDuels).toEqual([]);
  expect((await act(id, "finish")).status).toBe(409);
  expect(moved()).toEqual({});
  expect((await act(id, "approve")).body.status).toBe("active");
});

test("a challenge binds nobody until both have agreed, and the first that is agreed to ends the others", async () => {
  const { challenge, post, centre, get, photoDuel } = openCabinets();
  const ids = [];
  // Sent one after another, so `ids` keeps the order of the rivals and its first entry is TIMUR's.
  for (const rival of [TIMUR, MARYA, GLEB]) ids.push((await challenge(rival)).body.id);
  // A second challenge to the same rival is refused while the first is open.
  expect((await challenge(TIMUR)).status).toBe(409);
  const board = async (login: string) => (await get<PortalEarningsLive>(login, "/api/my/earnings-live")).duel;
  const free = async () => (await centre("photographer")).todayShifts.filter(({ busy }) => !busy).length;
  const before = await free();
  // An open challenge shows on the board of the one challenged, not on the sender's.
  expect([await board("photographer"), await board("photographer2")]).toEqual([
    undefined,
    { rivals: ["Анна Ветрова"], stake: 700, isChallenge: true },
  ]);
  expect((await centre("photographer")).otherChallenges).toHaveLength(2);

  expect((await post("photographer2", `/api/my/duels/${ids[0]}/confirm`)).body.status).toBe("active");
  expect(await Promise.all(ids.map(async (id) => (await photoDuel(id))?.status))).toEqual([
    "active",
    undefined,
    undefined,
  ]);
  // Only the two who agreed become busy, so the free shifts fall by 2. The challenge mark is gone
  // from the board once the duel runs.
  expect([await free(), await board("photographer")]).toEqual([before - 2, { rivals: ["Тимур Садыков"], stake: 700 }]);
});

test("a challenge is not accepted once the other has gone home, nor once its day is over", async () => {
  const { challenge, post, centre, wait, act, photoDuel, city, moved } = openCabinets();
  const { id } = (await challenge(TIMUR, { durationMinutes: null })).body;
  const accept = async () => (await post("photographer2", `/api/my/duels/${id}/confirm`)).body;
  const own = dayOf(city(), TEST_DATE).shifts.find(({ fields }) => fields.employee_id === ANNA);
  // Written straight into the day's record: the sender's shift is now over, and the opponent's yes
  // comes too late.
  Object.assign(own?.fields ?? {}, { end_time: "18:40" });
  expect(await accept()).toMatchObject({ error: expect.stringContaining("смена уже закончена"), conflict: true });
  Object.assign(own?.fields ?? {}, { end_time: "" });
  // With the end taken out the duel can be approved again, which shows that the end alone stood in
  // the way.
  expect((await photoDuel(id))?.canApprove).toBe(true);

  wait(24 * 60);
  // A day later neither the opponent nor the manager can start it. The duel still stands in the
  // network's list, but no longer offers approval.
  expect([(await accept()).ok, (await act(id, "approve")).status, (await photoDuel(id))?.canApprove]).toEqual([
    false,
    409,
    false,
  ]);
  expect([(await centre("photographer2")).duel, moved()]).toEqual([null, {}]);
});

test("an end that was entered in advance keeps nobody from a match before it has come", async () => {
  const { challenge, post, centre, practice, city, wait } = openCabinets();
  // All shifts get an end that is still ahead, so any refusal before the wait could come only from
  // its being filled in.
  for (const { fields } of dayOf(city(), TEST_DATE).shifts) fields.end_time = "21:00";
  expect([
    (await centre("photographer")).eligibleOpponents.length > 0,
    (await practice("photographer")).available,
  ]).toEqual([true, true]);
  const { id } = (await challenge(TIMUR)).body;
  expect((await post("photographer2", `/api/my/duels/${id}/confirm`)).body.status).toBe("active");
  // Takes the clock past the entered end; now the same shifts offer neither opponents nor
  // practice.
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
  // On screen nothing tells the two states apart, so the day token has to: an action prepared
  // before the cancelled challenge must not pass as based on the present state.
  expect([after.duel, after.eligibleOpponents]).toEqual([null, before.eligibleOpponents]);
  expect(after.offlineArenaDays).not.toEqual(before.offlineArenaDays);
  expect((await challenge(GLEB, { date: "2026-07-15" })).body.code).toBe("DUEL_DAY_PASSED");
});

test("a preview shows the cabinet's own salary only and offers nothing", async () => {
  const { centre, pair } = openCabinets();
  // Stakes in percent make the amounts telling: 70 at 10 percent gives away a base of 700. So the
  // rival's stake is withheld along with the salary.
  await pair(ANNA, TIMUR, { participantAStakePercent: 10, participantBStakePercent: 10 });
  const preview = await centre("owner", `?as=${ANNA}`);
  expect(preview.duel?.participants.map((side) => ["salary" in side, "stakeAmount" in side])).toEqual([
    [true, true],
    [false, false],
  ]);
  expect(preview.offlineOperations.readOnly).toBe(true);
  // Searches the whole reply for any true field whose name begins with "can", so a permission
  // added later is covered too.
  expect(JSON.stringify(preview)).not.toMatch(/"can\w+":true/);
});

test("a practice counts checks for half an hour after its acceptance, moves no money, and shows in the funnel", async () => {
  const { invite, answer, practice, wait, check, moved, post, get, city } = openCabinets();
  const { cursor } = city();
  await post("photographer", "/api/my/arena-events", { event: "arena_view", mode: "practice" });
  // Recording a view must leave the city's cursor where it was.
  expect(city().cursor).toBe(cursor);
  wait(2);
  await invite();
  // The calls run in turn: a second invitation is refused while one is open, the sender can't
  // accept his own, and the invited one can.
  expect([
    (await invite()).status,
    await answer("photographer", "accept"),
    await answer("photographer2", "accept"),
  ]).toEqual([409, 409, 200]);
  // Checks are counted, not their sums: one of 9000 scores 1 and two of 100 score 2.
  for (const [employee, amount] of [
    [ANNA, 9000],
    [TIMUR, 100],
    [TIMUR, 100],
  ] as const)
    check(employee, amount);
  expect(await answer("photographer", "finish")).toBe(409);
  wait(31);
  // Comes after the half hour is over. If it counted, the score would be 2 to 2 and there would be
  // no winner.
  check(ANNA, 100);
  expect(await answer("photographer", "finish")).toBe(200);
  expect(await practice("photographer")).toMatchObject({
    available: true,
    results: [{ winnerEmployeeId: TIMUR, participants: [{ score: 1 }, { score: 2 }] }],
  });
  expect(moved()).toEqual({});

  await invite();
  // Fifteen minutes without an answer are enough for the invitation to lapse; it then stands among
  // the results as expired.
  wait(15);
  expect([await answer("photographer2", "accept"), (await practice("photographer2")).results[0]?.status]).toEqual([
    409,
    "expired",
  ]);
  const metrics = await get<ArenaMetricsReply>("manager", `/api/work-day/arena-metrics?city=${HOME}`);
  expect(metrics.weeklyReach.viewedPhotographers).toBe(1);
  // Of the two invitations one was played to its end, and the expired one counts as cancelled. No
  // return can be judged before its seven days have passed, so the rate is null and not 0.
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
