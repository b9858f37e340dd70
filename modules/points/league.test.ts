/*
 * Checks the league's arithmetic, the parsing of ranking rows and the sorting of the ranked table
 * on one small set of made-up points. The rows follow the column order of the headers, since cells
 * are matched to captions by position.
 */
import { expect, it } from "vitest";
import { parseRanking } from "../../lib/screen/ranked-sheet/sheet";
import { nextSort, sortRows } from "../../lib/screen/ranked-sheet/table";
import { type Choice, leagueOf, pointsShown } from "./league";

const HEADERS = ["№", "Точка", "Выходы", "Средний сбор", "Общий сбор", "Сбор/Ч", "Время работы общее"];
/**
 * Ten hours are counted for a point with a rate and none without, so a rate alone settles whether
 * the point enters the city's average.
 */
const row = (name: string, perHour: number | null, takings = 0, exits = 1) => [
  0,
  name,
  exits,
  null,
  takings,
  perHour,
  perHour ? 10 : 0,
];
/**
 * Г and В share a rate of 200, so their takings, 5 and 9, decide that В stands first.
 */
const rows = [row("Б", 100), row("А", 300), row("Г", 200, 5), row("В", 200, 9), row("Д", 400), row("Е", null, 50, 0)];
const ALL: Choice = { search: "", strength: "all", sort: "eff" };

it("points stand by takings per hour against the median; without counted time they have no strength", () => {
  const league = leagueOf({ headers: HEADERS, rows });
  expect(league.points.map(({ name, strength }) => `${name} ${strength}`)).toEqual([
    "Д strong",
    "А strong",
    "В mid",
    "Г mid",
    "Б weak",
    "Е undefined",
  ]);
  // Five points with ten hours apiece: (400 + 300 + 200 + 200 + 100) × 10 / 50 = 240. Е has no
  // hours and stays out.
  expect(league.perHour).toBe(240);
  const names = (choice: Partial<Choice>) => pointsShown(league, { ...ALL, ...choice }).map(({ name }) => name);
  expect(names({ strength: "weak" })).toEqual(["Б"]);
  expect(names({ sort: "name" })).toEqual(["А", "Б", "В", "Г", "Д", "Е"]);
  expect(names({ search: " щщщ" })).toEqual([]);
});

it("totals and repeated captions are no points, but a point may be called «Точка»", () => {
  // A repeated header row, a total and a nameless row go in beside one real point, and that point
  // alone comes out.
  const cells = [HEADERS, row("Итого", 100, 900), row("Точка", 100, 700), row("", 100, 100)];
  const reply = { ok: true, headers: HEADERS, rows: cells.map((own) => ({ cells: own })) };
  const { rows: kept } = parseRanking(reply, { city: "a", month: "2026-07", currency: "RUB" }, "");
  expect(kept).toEqual([row("Точка", 100, 700)]);
});

it("a header sorts upwards, downwards and not at all; one number makes a column numeric", () => {
  const first = nextSort(undefined, 5);
  const second = nextSort(first, 5);
  const names = (sort: typeof first) => sortRows(rows, sort).map(([, name]) => name);
  // Null sorts below every number, and the equal Г and В keep their given order in both
  // directions.
  expect(names(first)).toEqual(["Е", "Б", "Г", "В", "А", "Д"]);
  expect(names(second)).toEqual(["Д", "А", "Г", "В", "Б", "Е"]);
  expect(nextSort(second, 5)).toBeUndefined();
});
