/*
 * Pins how typed text becomes a value: sums turn into whole minor units, and doubtful input throws
 * the message that a person reads.
 */
import { expect, test } from "vitest";
import { amount, integer, lines, money, month, phone, wholeMoney } from "./values";

test.each([
  ["12,5", 1250],
  [" 0.5 ", 50],
  ["1000", 100_000],
  ["90071992547409.91", Number.MAX_SAFE_INTEGER],
])("the sum %s is %i minor units", (text, minor) => expect(money(text, "сумму")).toBe(minor));

// Only the first comma becomes a point, so "1,2,3" turns into "1.2,3" and fails the pattern.
test.each(["12.345", "1 000", "-5", "", "1,2,3"])("the sum «%s» is refused", (text) => {
  expect(() => money(text, "сумму чека")).toThrow("Проверьте сумму чека");
});

test("values are never guessed at", () => {
  // One minor unit above the largest safe integer, which the table above still accepts.
  expect(() => money("90071992547409.92", "сумму")).toThrow("Слишком большая сумма");
  expect(() => wholeMoney("1000,50", "сумму")).toThrow("Введите сумму без копеек");
  expect(() => integer("1.5", "длительность")).toThrow("Проверьте длительность");
  expect(() => month("2026-13")).toThrow("Выберите месяц");
  expect(() => phone("+7 900 555")).toThrow("Некорректный номер телефона");
  expect([amount(1250), amount(undefined), lines(" один \n\nдва")]).toEqual(["12.50", "0.00", ["один", "два"]]);
});
