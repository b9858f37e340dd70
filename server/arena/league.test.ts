/*
 * Runs the arena's tables, seasons, rematches and templates through their routes and checks that
 * they agree with one another and with the payouts. Every test opens an arena of its own, so duels
 * played in one do not reach the next. Most steps go the same way: pair starts a duel, act
 * finishes or cancels it, and get or post reads what followed. Refusals are checked by status or
 * code beside the successes, since the order of steps is often the very thing under test.
 */
import { expect, test } from "vitest";
import type {
  DuelArchiveReply,
  DuelChampionsReply,
  DuelLeagueReply,
  DuelSeasonsReply,
  DuelTemplatesReply,
  DuelTowerReply,
} from "../../contracts/arena-league";
import { sumOf } from "../../lib/domain/money";
import { TEST_DATE } from "../in-process";
import { totalsByPerson } from "../pay/people";
import { cityDuelAdjustment } from "../pay/postings";
import { ANNA, HOME, openArena, TIMUR } from "./arena.fixture";
import { isTied } from "./duel";
import { duelsOf } from "./records";

const DUELS = "/api/work-day/duels";
/**
 * Wide enough to take in the payouts of finals that the arena holds from its start, not just the
 * one played in the test.
 */
const EVER = { from: "2000-01-01", to: TEST_DATE };

test("tower, league, archive and payouts count the same finals", async () => {
  const { server, get, pair, act, city } = openArena();
  // Reads one count from three routes. A missing row counts as no wins, so the comparison also
  // works for somebody not yet in a table.
  async function winsOfAnna() {
    const tower = await get<DuelTowerReply>("photographer", "/api/my/duels/tower?scope=city");
    const league = await get<DuelLeagueReply>("manager", `${DUELS}/league?scope=network`);
    const archive = await get<DuelArchiveReply>("manager", `${DUELS}/archive?scope=network`);
    const inLeague = league.photo.find(({ subjectKey }) => subjectKey === ANNA);
    return [
      tower.self?.wins ?? 0,
      inLeague?.wins ?? 0,
      archive.items.filter(({ winnerKey }) => winnerKey === ANNA).length,
    ];
  }
  // Measured before and after, so the test does not depend on how many finals the arena opens
  // with.
  const before = await winsOfAnna();
  await act(await pair(ANNA, TIMUR), "finish");
  expect(await winsOfAnna()).toEqual(before.map((wins) => wins + 1));

  // People whose result is zero are left out on both sides, since a table may list them where the
  // payouts do not. Keyed by employee, the comparison ignores order.
  const { items } = await get<DuelTowerReply>("manager", `${DUELS}/tower?scope=city&city=${HOME}`);
  const paid = totalsByPerson(city(), EVER, { withOpenDays: true }).filter(({ duelAdjustment }) => duelAdjustment);
  expect(
    Object.fromEntries(items.filter((row) => row.netWinnings).map((row) => [row.employeeId, row.netWinnings])),
  ).toEqual(Object.fromEntries(paid.map((row) => [row.employeeId, row.duelAdjustment])));
  // What one city's leader wins another's loses, so the sum is zero. The check for some non-zero
  // amount keeps the test from passing on an arena without such payouts.
  const ofLeaders = server.world.cities.map((each) => cityDuelAdjustment(each, EVER));
  expect([ofLeaders.some(Boolean), sumOf(ofLeaders, (amount) => amount)]).toEqual([true, 0]);
});

test.each([
  ["owner", "", "RUB", false],
  ["owner", "aksai", "KZT", true],
])("the network's tower of %s asked for '%s' holds only %s", async (login, city, currencyCode, isOfAksai) => {
  const tower = await openArena().get<DuelTowerReply>(login, `${DUELS}/tower?scope=network&city=${city}`);
  // The set must shrink to a single value: a mixed table would give two and an empty one none, and
  // either fails.
  expect([tower.currencyCode, ...new Set(tower.items.map((row) => row.city === "Аксай"))]).toEqual([
    currencyCode,
    isOfAksai,
  ]);
});

test("one season is active at a time, and a finished one keeps its champions", async () => {
  const { get, post, pair, act, wait } = openArena();
  const seasons = (login: string) => get<DuelSeasonsReply>(login, `${DUELS}/seasons`);
  const step = async (id: string, action: string, login = "owner") =>
    (await post(login, `${DUELS}/seasons/${id}/action`, { action })).status;
  const current = (await seasons("owner")).items[0]?.id ?? "";
  const { id } = (
    await post("owner", `${DUELS}/seasons`, { title: "Осень", startsOn: TEST_DATE, endsOn: "2026-09-30" })
  ).body;
  expect([(await seasons("manager")).canManage, await step(current, "finish", "manager")]).toEqual([false, 403]);
  // The order matters: the same activation is refused with 409 while the current season runs and
  // accepted once that one is finished.
  expect([await step(id, "activate"), await step(current, "finish"), await step(id, "activate")]).toEqual([
    409, 200, 200,
  ]);

  const champions = (seasonId: string) => get<DuelChampionsReply>("manager", `${DUELS}/champions?seasonId=${seasonId}`);
  const crowned = await champions(current);
  wait(1);
  await act(await pair(ANNA, TIMUR), "finish");
  expect(await champions(current)).toEqual(crowned);
  // 1016 and 984 lie 16 either side of 1000, as after one final between equals, so ratings from
  // the finished season were not carried over. The array must match in length too: nobody else has
  // a row yet.
  expect((await champions(id)).items).toMatchObject([
    { subjectKey: ANNA, elo: 1016 },
    { subjectKey: TIMUR, elo: 984 },
  ]);
});

test("a rematch repeats the conditions by the rules of a new duel", async () => {
  const { post, pair, act, photoDuel } = openArena();
  const duelId = await pair(ANNA, TIMUR, { stakeAmount: 750, durationMinutes: 45 });
  const rematch = () => post("manager", `${DUELS}/rematch`, { duelId, businessDate: TEST_DATE });
  // Refused while the first duel still runs. After the cancellation the rematch goes through, and
  // the last request fails because that rematch now keeps both players busy.
  expect((await rematch()).status).toBe(409);
  await act(duelId, "cancel", { reason: "дождь" });
  expect(await photoDuel((await rematch()).body.id)).toMatchObject({
    status: "active",
    stakeAmount: 750,
    durationMinutes: 45,
  });
  expect((await rematch()).body.code).toBe("DUEL_PARTICIPANT_BUSY");
});

test("a template is its owner's alone", async () => {
  const { get, post } = openArena();
  // Holds values for both kinds of stake and of duel on purpose. A percentage stake is expected to
  // drop the fixed 500 to 0, and a day duel to drop its 60 minutes to null.
  const conditions = {
    stakeMode: "percentage",
    stakePercent: 5,
    stakeAmount: 500,
    duelMode: "day",
    durationMinutes: 60,
  };
  const { id } = (await post("manager", `${DUELS}/templates`, { kind: "photo", title: "Вечер", conditions })).body;
  const listed = async (login: string) => (await get<DuelTemplatesReply>(login, `${DUELS}/templates`)).items;
  // Another login gets 404, as if the template did not exist. The manager's list is read
  // afterwards, which shows that the failed attempt archived nothing.
  expect([await listed("owner"), (await post("owner", `${DUELS}/templates/${id}/archive`)).status]).toEqual([[], 404]);
  expect(await listed("manager")).toMatchObject([
    { conditions: { stakePercent: 5, stakeAmount: 0, durationMinutes: null } },
  ]);
  await post("manager", `${DUELS}/templates/${id}/archive`);
  expect(await listed("manager")).toEqual([]);
});

test("at whatever hour the server starts, the arena has its five live duels and one tie", () => {
  // Two full days in steps of an hour, so every hour of the day is tried on two dates. The hour is
  // part of the compared value, so a failure names it.
  for (let hour = 0; hour < 48; hour += 1) {
    const duels = duelsOf(openArena({ now: Date.parse("2026-07-16T00:10:00Z") + hour * 3_600_000 }).server.world);
    expect([hour, duels.filter(({ decidedAt }) => !decidedAt).length, duels.filter(isTied).length]).toEqual([
      hour,
      5,
      1,
    ]);
  }
});
