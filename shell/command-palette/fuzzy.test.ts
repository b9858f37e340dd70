/*
 * Pins down the matcher's scores, marked positions, loose flag and letter order, and the Latin
 * spelling of city names.
 */
import { expect, test } from "vitest";
import { fuzzy, transliterateRu } from "./fuzzy";

// For «рд», the first letter earns 1 + 4 + 8 and the second 1 + 8. Taking 0.05 for each of 12
// characters and adding 40 for the label gives 61.4.
test.each([
  ["рд", "Рабочий день", "", 61.4, [0, 8]],
  [" СМ ", "Смены", "", 58.75, [0, 1]],
  ["сот", "Новый сотрудник", "", 60.25, [6, 7, 8]],
  ["zp", "Зарплата", "zarplata payroll zp salary ekran screen perehod goto", 6.95, []],
])("«%s» matches «%s»", (query, label, keys, score, positions) => {
  expect(fuzzy(query, { label, keys })).toEqual({ score: expect.closeTo(score), positions, isLoose: false });
});

// «трудник» starts inside a word but is one unbroken piece of the label, so it is not loose.
test.each([
  ["анна", "Новая позиция инвентаря", true],
  ["свдн", "Сводные", true],
  ["нов сот", "Новый сотрудник", false],
  ["трудник", "Новый сотрудник", false],
])("«%s» is scattered over «%s»: %s", (query, label, isLoose) => {
  expect(fuzzy(query, { label, keys: "" })?.isLoose).toBe(isLoose);
});

test("letters out of order match nothing", () => {
  expect(fuzzy("мс", { label: "Смены", keys: "smeny" })).toBeUndefined();
});

test("a city is also found in Latin letters", () => {
  expect(transliterateRu("Усть-Щёлково 2")).toBe("ust schelkovo 2");
});
