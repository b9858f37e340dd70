/*
 * Checks the leaderboard's arithmetic and parsing on small made-up replies: the standings under
 * each metric, the clean-up of ids and cities, the choice of a leader's meme, and the spread block
 * as it is finally rendered.
 */
import { expect, test } from "vitest";
import { resolveAsset } from "../../lib/domain/leaderboard-memes";
import { moneyIn } from "./pieces";
import { LEADERBOARD_BLOCKS } from "./rail";
import { type Metric, standingsOf } from "./ranking";
import { normalizeLeaderboardIdentityRow, parseLeaderboard } from "./reply";

const row = (employee: string, rank: number, revenue: number, exits: number) => ({ employee, rank, revenue, exits });
/**
 * Жанна comes before Ёлка in the reply with equal figures, so the expected order shows that the
 * name breaks the tie, by Russian collation.
 */
const ROWS = [row("Яна", 1, 900, 1), row("Жанна", 2, 400, 2), row("Ёлка", 3, 400, 2), row("Борис", 4, 100, 9)];
/**
 * Зоя is only among the award rows, so she is appended under takings and absent elsewhere. Her 0
 * is lifted to the shortest bar of 2%. No row has an average, so under "avg" takings decide the
 * order.
 */
const REPLY = parseLeaderboard({ rows: ROWS, awardRows: [ROWS[0], row("Зоя", 40, 0, 1)] });

test.each<[Metric, string[]]>([
  ["revenue", ["1 Яна 100% leader", "2 Ёлка 44% 500", "3 Жанна 44% 0", "4 Борис 11% 300", "40 Зоя 2% 100 last"]],
  ["exits", ["1 Борис 100%", "2 Ёлка 22% 7", "3 Жанна 22% 0", "4 Яна 11% 1"]],
  ["avg", ["1 Яна 0%", "2 Ёлка 0% 0", "3 Жанна 0% 0", "4 Борис 0% 0"]],
])("places, bars, gaps and awards by %s", (metric, expected) => {
  // Only undefined parts are dropped, so a gap of 0 stays visible.
  const lines = standingsOf(REPLY, metric).map(({ place, row, share, gap, award }) =>
    [place, row.employee, `${share}%`, gap, award].filter((part) => part !== undefined).join(" "),
  );
  expect(lines).toEqual(expected);
});

test("a row's cities and ids are told apart however they are spelled", () => {
  const cities = [{ code: "a" }, " a ", { city: "b" }, ""];
  expect(normalizeLeaderboardIdentityRow({ representative_employee_id: 7, employee_id: 8, city: "b", cities })).toEqual(
    {
      employee_id: "7",
      city: "b",
      cities: ["a", "b"],
      employeeIds: ["7"],
    },
  );
});

// An empty slot gives no meme and neither does an id of the other place, while an unknown id still
// falls back to a leader's one.
test.each([
  [undefined, {}, "leader-06-throne-loop"],
  ["DAY", { day: "leader-05-petting" }, "leader-05-petting"],
  ["day", { day: "" }, undefined],
  ["day", { day: "gone" }, "leader-01-roar"],
  ["day", { day: "last-01-cry" }, undefined],
  ["week", {}, undefined],
])("the leader's meme of the period %s under %j is %s", (period, leader, id) => {
  expect(resolveAsset(period, "leader", { leader })?.id).toBe(id);
});

test("the spread of takings leaves out who took nothing, and is written in the board's currency", () => {
  // Without the 0, the mean is 1600 / 4 = 400, the median (200 + 400) / 2 = 300 and the skew 33%.
  const reply = parseLeaderboard({ rows: [900, 400, 200, 100, 0].map((revenue) => ({ revenue })) });
  const block = LEADERBOARD_BLOCKS.find(({ key }) => key === "spread");
  const markup = String(block?.render({ reply, money: moneyIn("KZT"), cityTitle: String, city: "" }));
  // Tags and runs of whitespace, non-breaking spaces included, shrink to one space.
  expect(markup.replace(/(<[^>]+>|\s)+/g, " ")).toContain("Средний сбор 400 ₸ Медиана 300 ₸ Перекос (ср/мед) 33 %");
});
