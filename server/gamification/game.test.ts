/*
 * Checks the game from two sides: through the API of a server started in process, and by direct
 * calls of the functions that compute careers, eggs and city battles. `start` gives a test its own
 * server with shortcuts for the photographer and the manager. Tests over the API depend on the
 * order of their requests, since a check, a save or a first read changes what the next reply
 * holds. Expected sums are worked out from the factory rules, so a change to those numbers has to
 * be carried over here.
 */
import { expect, test, vi } from "vitest";
import type { GamePeriodCard, GameProfile, RoleAchievementsReply } from "../../contracts/game";
import type { Achievement, GamifConfig } from "../../contracts/gamif-config";
import type { PortalCheckReceipt } from "../../contracts/portal-checks";
import type { WorkShiftSaveReply } from "../../contracts/workday-api";
import { citiesInUse } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";
import { totalsByPerson } from "../pay/people";
import { dayOf } from "../workday/days";
import { careerOf, rulesOf } from "./career";
import { cityBattleOf } from "./contests";
import { emptyGameDay } from "./days";
import { factoryGamification } from "./factory";
import { eggOf } from "./reactions";
import { gamificationOf } from "./records";

/**
 * `careerOf` and `eggOf` take the rules together with a city's scale; 1 stands for a city that
 * counts in roubles.
 */
const RULES = { ...factoryGamification(), moneyScale: 1 };

function start() {
  const server = startInProcess();
  const [city] = server.world.cities;
  if (!city) throw new Error("the world has no city");
  const [own, manager] = [server.api("photographer"), server.api("manager")];
  return {
    ...server,
    city,
    manager,
    profile: async () => (await own.get<GameProfile>("/api/my/gamification-profile")).body,
    punch: async (amount: number, key: string) =>
      (await own.post<PortalCheckReceipt>("/api/my/check", { amount, client_key: key })).body,
    // The constant `client_key` makes repeated saves land on the same row, so a new `revenue`
    // replaces the old one and is not added to it. `fields` comes last and may override any
    // default.
    async save(fields: object) {
      const shift = { city: city.code, date: TEST_DATE, client_key: "row", employee_name: "Новый Человек", ...fields };
      return (await manager.post<WorkShiftSaveReply>("/api/work-day/shift", shift)).body;
    },
  };
}

test("a check gives what the profile then shows; deleted, it takes that back, and its badge is not named again", async () => {
  const { profile, punch, manager } = start();
  const before = await profile();
  const { game, check } = await punch(22_222, "a");
  // The shift goes from 11,400 to 33,622. That passes the 12,000 milestone and the 20,000 badge,
  // but no rank, as the highest begins at 10,000. The profile is read here, after the check and
  // before its deletion, so the difference in `xp` is what this check gave.
  expect(game).toMatchObject({
    prevTotal: 11_400,
    milestone: 12_000,
    recordBeat: true,
    rankUp: false,
    newBadges: [{ label: "Двадцатка" }],
    egg: { text: "Красивое число" },
    emotion: expect.stringMatching(/^Личный рекорд: 33\s622\s₽$/),
    xpGained: (await profile()).xp - before.xp,
  });
  // 10 for the check, 1111 for 22,222 roubles at 0.05 each, 50 for the milestone and 200 for the
  // record. It is a lower bound because quests can pay on top.
  expect(game.xpGained).toBeGreaterThanOrEqual(10 + 1111 + 50 + 200);
  // The same key again adds no second check: the total stays at 33,622, and no xp, badge or egg is
  // named.
  expect((await punch(22_222, "a")).game).toEqual({ rank: game.rank, streakDays: game.streakDays, prevTotal: 33_622 });

  // The amount is expected in hundredths: 22,222 × 100.
  await manager.send("DELETE", `/api/checks/${check.id}`, { reason: "лишний чек", expected_amount_minor: 2_222_200 });
  expect(await profile()).toEqual(before);
  // A new key makes a new check, which wins the badge again. `firstMentions` still remembers the
  // owner and the code, so it is not listed as new.
  expect((await punch(22_222, "b")).game.newBadges).toEqual([]);
});

test("a save brings the game only when the takings changed, and goes through when the game fails", async () => {
  const { save, world, city } = start();
  expect((await save({ revenue: 4444 })).game?.egg?.text).toBe("Красивое число");
  expect((await save({ revenue: 4444, bonus: 100 })).game).toBeUndefined();
  expect((await save({ revenue: 10_100 })).game?.newBadges).toMatchObject([{ label: "Десятка" }]);

  vi.spyOn(console, "error").mockImplementation(() => {});
  // `eggOf` calls `find` on the eggs, so null makes it throw for a positive amount. Only this
  // world's rules are touched, since every world gets its own object from the factory.
  Object.assign(gamificationOf(world), { eggs: null });
  // The reply has to be ok and the stored shift has to hold the new sum: the failure must not undo
  // the save.
  expect([(await save({ revenue: 10_200 })).ok, dayOf(city, TEST_DATE).shifts.at(-1)?.fields.revenue]).toEqual([
    true,
    10_200,
  ]);
});

test("the quick check names a new rank once, with its emoji in place of a sentence", async () => {
  const { manager, city } = start();
  const punch = async (amount: number) =>
    (await manager.post("/api/photographer/check", { city: city.code, amount })).body.game;
  expect(await punch(3100)).toMatchObject({
    rank: { label: "Бронза" },
    emotion: "🥉",
    rankUp: true,
    milestone: 3000,
    streakDays: 1,
  });
  // 10 for the check and 5 for its 100 roubles. The shift now stands at 3200, so neither the rank
  // nor the milestone of 3000 is passed a second time.
  expect(await punch(100)).toMatchObject({ rankUp: false, milestone: 0, xpGained: 15 });
});

test.each([
  [[13, 14, 15], 3, 3],
  [[12, 14, 15], 3, 3],
  [[10, 12, 14, 15, 16], 3, 3],
  [[1, 2, 3, 4, 16], 1, 4],
  [[12, 13], 0, 2],
])("checks on the days %j are on the 16th a streak of %i, the longest %i", (days, current, longest) => {
  // A streak may bridge one missed day, which itself is not counted: 12, 14, 15 make three. In the
  // third row the 11th uses that up, so the gap on the 13th starts a new run. In the last row two
  // days are missed before the 16th, and the current streak is 0.
  const worked = days.map((day) => ({ ...emptyGameDay(`2026-07-${String(day).padStart(2, "0")}`), checkCount: 1 }));
  expect(careerOf(RULES, worked, "2026-07-16").streak).toEqual({ current, longest });
});

test("five tenge count as one rouble, and a week's quest pays once", () => {
  const week = (scale: number) =>
    [13, 14, 15, 16, 17].map((day) => ({
      ...emptyGameDay(`2026-07-${day}`),
      checkCount: 1,
      checkSum: 3000 * scale,
      revenue: 3000 * scale,
    }));
  // One check, 3000 roubles at 0.05, the 3000 milestone and the step up to «Бронза». No daily
  // quest is completed: one check of ten, 3000 of 6000.
  const perDay = 10 + 150 + 50 + 100;
  // The third day in a row pays 30. The quest of four exits pays 100 on the 16th and nothing more
  // on the 17th. The week's 15,000 stays short of the 25,000 quest.
  const [streakOfThree, fourExits] = [30, 100];
  const careers = [1, 5].map((moneyScale) => careerOf({ ...RULES, moneyScale }, week(moneyScale), "2026-07-17"));
  expect(careers.map(({ xp, achievements }) => [xp, achievements])).toEqual(
    Array(2).fill([5 * perDay + streakOfThree + fourExits, []]),
  );
});

test("a raised threshold leaves an achievement with whoever had it, and is the goal of all others", async () => {
  const { api, profile } = start();
  const owner = api("owner");
  const ofRole = async () => (await owner.get<RoleAchievementsReply>("/api/my/role-achievements")).body;
  const earned = async () =>
    [...(await profile()).achievements, ...(await ofRole()).achievements].map(({ code }) => code);
  const before = await earned();
  const rules = (await owner.get<GamifConfig>("/api/gamif-config")).body;
  // The code is left as it was, for it is what ties a changed rule to the achievement already
  // earned.
  const raised = (list: Achievement[]) =>
    list.map((badge) => ({ ...badge, rule: { ...badge.rule, value: badge.rule.value * 1000 } }));
  const { cityLead, regional } = rules.roleAchievements;
  const roleAchievements = { cityLead: raised(cityLead), regional: raised(regional) };
  const config = { ...rules, achievements: raised(rules.achievements), roleAchievements };
  expect((await owner.post("/api/gamif-config", config)).status).toBe(200);
  // The length is checked as well because `arrayContaining` of an empty list would accept
  // anything.
  expect([before.length > 2, await earned()]).toEqual([true, expect.arrayContaining(before)]);

  const [badge] = RULES.achievements;
  // 6000 reaches the former threshold of 5000 but not the present 9000, so the achievement can
  // come from the former rule alone. `until` is inclusive: a day on the 10th counts, one on the
  // 11th does not.
  const reached = (date: string) => {
    const former = new Map([[badge?.code ?? "", [{ rule: { type: "shift", value: 5000 }, until: "2026-07-10" }]]]);
    const achievements = RULES.achievements
      .slice(0, 1)
      .map((one) => ({ ...one, rule: { type: "shift", value: 9000 } }));
    const days = [{ ...emptyGameDay(date), revenue: 6000 }];
    return careerOf({ ...RULES, achievements, former }, days, "2026-07-16").achievements.length;
  };
  expect(["2026-07-10", "2026-07-11"].map(reached)).toEqual([1, 0]);
});

test("an achievement names its sum in the city's own money", () => {
  const { world } = start();
  const tenth = world.cities.map((city) => {
    const badge = rulesOf(city).achievements.find(({ label }) => label === "Десятка");
    // The money format may use other spaces than the plain one, so all are made alike before
    // comparing.
    return badge?.desc.replace(/\s/g, " ");
  });
  expect([tenth[0], tenth[4]]).toEqual(["Собери 10 000 ₽ за одну смену", "Собери 60 000 ₸ за одну смену"]);
});

test.each([
  [444, 1, undefined],
  [1221, 1, "Зеркальная сумма"],
  [10_000, 1, "Ровный счёт"],
  [10_000, 5, undefined],
  [0, 1, undefined],
])("%i at a scale of %i is the egg %s", (amount, moneyScale, text) => {
  // 444 is shorter than `min_len`. At a scale of 5 a round sum is a multiple of 25,000, which
  // 10,000 is not. Zero would divide evenly, so `eggOf` turns it away first.
  expect(eggOf({ ...RULES, moneyScale }, amount)?.text).toBe(text);
});

test("the period's card counts closed days, and its leader is the city's", async () => {
  const { manager, city } = start();
  const [leader] = totalsByPerson(city, { from: "2026-07-01", to: TEST_DATE });
  const card = async (period: string) =>
    (await manager.get<GamePeriodCard>(`/api/my/gamification?period=${period}&as=${leader?.employeeId}`)).body;
  const month = await card("month");
  expect([month.rank, month.isTop, month.card.revenue, month.card.badges[0]?.code]).toEqual([
    1,
    true,
    leader?.revenue,
    "top1",
  ]);
  // Without a closed exit in the period there is no place and no takings. The level stays the
  // month's, because it is counted from the closed days of the whole career.
  expect(await card("day")).toMatchObject({
    rank: null,
    isTop: false,
    card: { revenue: 0, badges: [], level: month.card.level },
  });
});

test("every week a city is its rival's rival, and tenge never meet roubles", () => {
  const { world, switches } = start();
  for (let week = 0; week < 4; week++) {
    switches.setClock(world.now() + 7 * 86_400_000);
    const rivals = new Map(citiesInUse(world).map((city) => [city.code, cityBattleOf(city)?.rival.code]));
    // A city without a rival looks up the empty code, finds nothing and so lands in this list.
    // Exactly one such city is expected each week; the others must be paired both ways.
    expect([...rivals].filter(([code, rival]) => rivals.get(rival ?? "") !== code)).toEqual([["aksai", undefined]]);
  }
});

test("a manager's achievements are new at the first read only", async () => {
  const { manager } = start();
  const read = async () => (await manager.get<RoleAchievementsReply>("/api/my/role-achievements")).body;
  const first = await read();
  expect([first.scope, first.newlyUnlocked[0], first.locked.at(-1)?.progress?.need]).toEqual([
    ["severogorsk"],
    "closed_days_30",
    365,
  ]);
  // The first read marks the badges as told, so the rest of the reply must be equal and only the
  // news be gone.
  expect(await read()).toEqual({ ...first, newlyUnlocked: [] });
});
