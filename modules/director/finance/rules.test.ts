/*
 * Pins the finance input rules: how typed sums are read, how partner keys and shares come about,
 * and which lane a pay-in lands in. Tables pair typed text with its expected result, and the later
 * tests build small partner and record lists by hand. No server or page is involved.
 */
import { expect, test } from "vitest";
import type { SettlementPaymentRecord } from "../../../contracts/director";
import { ddbtParseSigned, parseDirExpenseAmount } from "./amounts";
import { lanesOf } from "./owners/history";
import { dirbPartnerKeyFrom, partnersFrom, sumOfShares } from "./owners/shares";

/**
 * `toEqual` counts NaN as equal to itself, so a refused sum can stand in the table like any
 * number.
 */
const REFUSED = Number.NaN;
/**
 * Empty keys and one shared name force `partnersFrom` to make keys and to keep the namesakes
 * apart.
 */
const rowsOf = (...percents: string[]) => percents.map((pctWhole) => ({ key: "", label: "Иван", pctWhole }));

// The parsers differ in one row: «1 500,50 ₽» rounds to 1501 as a debt but is refused as an
// expense.
test.each([
  [" +1\u202f500 ", 1500, 1500],
  ["\u20681500\u2069", 1500, 1500],
  ["— 1500", -1500, -1500],
  ["−007", -7, -7],
  ["1 500,50 ₽", REFUSED, 1501],
  ["5,000", REFUSED, REFUSED],
  ["1e3", REFUSED, REFUSED],
  ["--5", REFUSED, REFUSED],
  ["5-", REFUSED, REFUSED],
  ["１５", REFUSED, REFUSED],
  ["  ", REFUSED, REFUSED],
])("«%s» is %d as an expense and %d as a debt", (text, expense, debt) => {
  expect([parseDirExpenseAmount(text), ddbtParseSigned(text)]).toEqual([expense, debt]);
});

// With `ivan` and `ivan_2` taken, the next is `ivan_3`. The long name is cut to 28 characters.
test.each([
  ["Иван Петров", "ivan_petrov"],
  ["Щука Ёж Объект Мэрия Юрьевых", "schuka_ezh_obekt_meriya_yure"],
  [" -Ян- ", "yan"],
  ["x", "partner"],
  ["Иван", "ivan_3"],
])("the partner «%s» gets the key %s", (label, key) => {
  expect(dirbPartnerKeyFrom(label, new Set(["ivan", "ivan_2"]))).toBe(key);
});

test("a renamed partner keeps the key, namesakes get their own, and only the sum may be wrong", () => {
  expect(partnersFrom([{ key: "owner", label: " Иван ", pctWhole: "50" }, ...rowsOf("", "12.5")])).toEqual([
    { key: "owner", label: "Иван", pct: 0.5 },
    { key: "ivan", label: "Иван", pct: 0 },
    { key: "ivan_2", label: "Иван", pct: 0.125 },
  ]);
  // The exact third outlives its rounded text: the sum is 100, not 99.9.
  const thirds = ["a", "b", "c"].map((key) => ({ key, label: key, pctWhole: "33.3", pct: 1 / 3 }));
  expect([sumOfShares(thirds), partnersFrom(thirds)]).toEqual([
    { sum: 100, isRight: true },
    thirds.map(({ key, label, pct }) => ({ key, label, pct })),
  ]);
  expect(partnersFrom(rowsOf("101"))).toBe("Доля — от 0 до 100%");
  expect([rowsOf("33.3", "33.3", "33.4"), rowsOf("100.01")].map((rows) => sumOfShares(rows).isRight)).toEqual([
    true,
    false,
  ]);
});

test("pay-ins of a partner who left, or of none, keep a lane after the configured ones", () => {
  const flags = { receipt: false, editable: true, cancellable: true, voided: false, edited: false };
  // The blank partner has no name to show, so its lane is labelled «Архив» too.
  const records = ["a1", "ivan", " "].map(
    (partner, id): SettlementPaymentRecord => ({
      id,
      partner,
      amount: 1,
      comment: "",
      by: "",
      at: "",
      changes: [],
      ...flags,
    }),
  );
  const partners = ["a1", "b1"].map((key) => ({ key, label: key, pct: 0.5 }));
  expect(lanesOf(partners, records).map(({ title, label, records }) => [title, label, records.length])).toEqual([
    ["Выплаты", "a1", 1],
    ["Выплаты", "b1", 0],
    ["Архив", "ivan", 1],
    ["Архив", "Архив", 1],
  ]);
});
