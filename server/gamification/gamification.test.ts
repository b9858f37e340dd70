/*
 * Checks who may reach the rules over the API, what a post of them is refused for, and in what
 * form they are stored. Each test starts its own server and compares with a separately built set
 * of factory rules.
 */
import { expect, test } from "vitest";
import { startInProcess } from "../in-process";
import { factoryGamification } from "./factory";
import { gamificationOf } from "./records";

const PATH = "/api/gamif-config";
const seeded = factoryGamification();
const [badge] = seeded.achievements;

test.each(["admin", "regional", "observer", "photographer"])("%s neither reads nor writes the rules", async (login) => {
  const api = startInProcess().api(login);
  expect([(await api.get(PATH)).status, (await api.post(PATH, seeded)).status]).toEqual([403, 403]);
});

test.each([
  [{ ranks: [] }, "Нужен хотя бы один ранг"],
  [{ levels: [[-100, "Стажёр", ""]] }, "Уровень «Стажёр», порог"],
  [{ achievements: [badge, badge] }, "нужен свой код"],
  [{ roleAchievements: { regional: [badge] } }, "выбери условие из списка"],
  [{ eggs: [{ trigger: "ladder", text: "Вверх", min_len: 12 }] }, "Пасхалка «Вверх», длина числа"],
  [{ leaderboardMemes: { leader: { day: "last-01-cry" } } }, "Выбери мем из списка"],
])("%j is refused whole", async (change, words) => {
  const { api, world } = startInProcess();
  // `milestones: [1]` is a valid change sent along with the bad one. Had any part of a refused
  // post been stored, the rules would no longer equal `seeded`.
  const { status, body } = await api("owner").post(PATH, { ...seeded, milestones: [1], ...change });
  expect([status, body.error, gamificationOf(world)]).toEqual([400, expect.stringContaining(words), seeded]);
});

test("ladders are stored in rising order", async () => {
  const owner = startInProcess().api("owner");
  const { ranks, levels } = seeded;
  await owner.post(PATH, {
    ...seeded,
    ranks: ranks.toReversed(),
    levels: levels.toReversed(),
    milestones: [900, 80, 900],
  });
  // `rankProgress` takes the last threshold reached and the first one above, which is right only
  // on a rising ladder. The repeated 900 is kept once.
  expect((await owner.get(PATH)).body).toEqual({ ok: true, ...seeded, milestones: [80, 900] });
});
