/*
 * Checks hours.ts through its two public functions: how typed times become a duration or a hint on
 * what is missing, and how rows are grouped into covered hours by point.
 */
import { expect, test } from "vitest";
import { durationInfo, pointGroups } from "./hours";

test.each([
  ["10", "1500", "5 ч", false],
  ["9:15", "9:45", "30 мин", false],
  ["22:00", "02:30", "4 ч 30 мин · до следующего дня", false],
  ["19:00", "0", "5 ч · до следующего дня", false],
  ["12", "12:00", "Начало совпадает с окончанием", true],
  ["25:00", "", "Проверьте время", true],
  ["", "", "Время не указано", true],
  ["", "15", "Укажите начало", true],
  ["10", " ", "Укажите окончание", true],
])("from %j to %j reads %s", (start, end, label, missing) => {
  // Compares the whole result, so a correct label with the wrong missing flag fails too.
  expect(durationInfo(start, end)).toEqual({ label, missing });
});

test("a point's hours join where they touch, under its main name or first spelling", () => {
  const outings = [
    ["Причал", "12:00", "14:00"],
    ["", "22:00", "02:00"],
    [" причал ", "10:00", "12:00"],
    ["Пирс", "15:00", "20:00"],
    ["Причал", "16:00", "17:00"],
    ["Причал", "", "18:00"],
    ["Мост", "12:00", "12:00"],
  ].map(([point = "", start = "", end = ""], index) => ({ id: String(index), point, start, end }));
  // Row 3 joins «Причал» through the map. Its 15:00–20:00 swallows row 4's 16:00–17:00, while
  // 10:00–12:00 and 12:00–14:00 meet at noon. Row 5 has no start and counts as unknown.
  expect(pointGroups(outings, new Map([["пирс", "Причал"]]))).toEqual([
    { name: "Причал", ids: ["0", "2", "3", "4", "5"], label: "10:00–14:00, 15:00–20:00", unknown: 1 },
    { name: "Без точки", ids: ["1"], label: "22:00–02:00 (+1 день)", unknown: 0 },
    { name: "Мост", ids: ["6"], label: "Время не указано", unknown: 1 },
  ]);
});
