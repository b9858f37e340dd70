/*
 * Checks which amount or problem a typed sum yields, and that totals stay apart by currency.
 */
import { expect, test } from "vitest";
import { formatTotals, type MoneyRules, moneyText, readMoney, totalsByCurrency } from "./money-field";

test.each<[string, MoneyRules, number | string]>([
  ["150 000,50 ₽", {}, 150001],
  ["1500,40 руб.", {}, 1500],
  ["", {}, 0],
  ["", { zero: "ноль" }, "ноль"],
  ["0,4", { zero: "ноль" }, "ноль"],
  ["5о0", {}, "Введи сумму цифрами"],
  ["1,500", {}, "Введи сумму цифрами"],
  ["1.2.3", { invalid: "не число" }, "не число"],
  ["9".repeat(20), {}, "Введи сумму цифрами"],
  ["−1 500", { negative: true }, -1500],
  ["−1 500", {}, "Сумма не может быть отрицательной"],
  ["-101", { negative: true, max: [100, "много"] }, "много"],
  [moneyText(-1234567), { negative: true }, -1234567],
])("«%s» under %j gives %s", (text, rules, result) => {
  // The result holds one key, `amount` or `problem`, so its only value can be compared with a
  // number or a text from the same table.
  expect(Object.values(readMoney(text, rules))).toEqual([result]);
});

test("tenge are never added to roubles", () => {
  const rows = [
    [500, "RUB"],
    [3000, "KZT"],
    [-200, "RUB"],
  ] as const;
  const totals = totalsByCurrency(
    rows,
    ([amount]) => amount,
    ([, currency]) => currency,
  );
  // Russian number formatting puts no-break spaces between groups and before the sign; they become
  // plain ones here. The roubles are 500 − 200 = 300.
  expect(formatTotals(totals).replace(/\s/g, " ")).toBe("300 ₽ · 3 000 ₸");
});
