/*
 * Mounts the game screen and calls the celebration functions through the shared globals, then
 * looks at the page and at the collected toasts. Fake timers let the long sequence of pops run in
 * virtual time, and a class on the root element stands for reduced motion. The same full result
 * goes through both the pops and the toasts.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { globals } from "../../../lib/globals";
import { mountScreen } from "../../../tests/support/mount-screen";

/**
 * One more than the cards that are shown: the pops stop at the second badge, the toasts name all
 * three.
 */
const badges = ["Первый", "Второй", "Третий"].map((label) => ({ label }));
const EVERYTHING = {
  rank: { label: "Золото" },
  rankUp: true,
  levelUp: true,
  level: 4,
  xpGained: 35,
  newBadges: badges,
  recordBeat: true,
  egg: {},
  emotion: "Ура",
};

let toasts: string[];

beforeEach(async () => {
  ({ toasts } = await mountScreen("game", "manager"));
  vi.useFakeTimers();
});
afterEach(() => {
  vi.runOnlyPendingTimers();
  document.documentElement.classList.remove("less-motion");
});

test("the large screens of one check come one after another, and leave nothing behind", () => {
  const appeared = new Map<Element, [string, number]>();
  globals.celebrateCheck(500, EVERYTHING, { sound: false });
  // The expected moments are multiples of 20 ms, so this step meets each pop just when it appears.
  // The egg, the last to come, is gone by 8860, before the loop ends.
  for (let ms = 0; ms <= 10_000; ms += 20, vi.advanceTimersByTime(20)) {
    for (const effect of document.querySelectorAll(".game-fx")) {
      if (!appeared.has(effect)) appeared.set(effect, [effect.textContent.replace(/\s/g, " "), ms]);
    }
  }
  expect([...appeared.values()]).toEqual([
    [expect.stringContaining("+500"), 0],
    ["+35 XP", 0],
    ["🆙Новый ранг — Золото", 0],
    ["Новый уровень4", 1500],
    ["🏅Значок полученПервый", 3700],
    ["🏅Значок полученВторой", 4420],
    ["🏆Личный рекорд", 5140],
    ["✨Красивое число", 6960],
  ]);
  expect(document.querySelector(".game-fx")).toBeNull();
});

test("where nothing may move, toasts say all of it", () => {
  document.documentElement.classList.add("less-motion");
  globals.celebrateCheck(500, EVERYTHING);
  globals.celebrateMilestone(1500);
  expect(document.querySelector(".game-fx")).toBeNull();
  expect(toasts).toEqual([
    "Ура",
    "+35\u00a0XP",
    "Новый уровень 4! 🎉",
    ...badges.map(({ label }) => `Значок получен: 🏅 ${label}`),
    "Личный рекорд смены! 🏆",
    "✨ Красивое число",
    "Пробил 2к! 🚀",
  ]);
});

test("the workday shows an egg once for a shift and its takings, and a malformed result shows nothing", () => {
  // The repeated identity stays silent, hence two toasts for three calls.
  for (const identity of ["1:4444", "1:4444", "2:4444"]) globals.celebrateWorkdayGame({ egg: {} }, identity);
  globals.celebrateWorkdayGame({ newBadges: "many" }, "3:1");
  expect(toasts).toEqual(["✨ Красивый сбор", "✨ Красивый сбор"]);
});
