/*
 * Holds the reading of typed sums and the writing of amounts to fixed tables. Reading is lenient
 * and a second function judges whether the result was meant, so both run on every input; writing
 * is compared with the browser's own formatter.
 */
import { expect, test } from "vitest";
import { currencyFormatter, formatAmount, groupedDigits, isMoneyText, parseMoney } from "./money";

// A false row shows what would be taken silently: "5,000" becomes 5.000 and reads as 5. Halves
// round upwards, so "-2.5" gives -2.
test.each([
  ["", 0, true],
  [null, 0, true],
  ["3 000", 3000, true],
  ["3\u00a0000", 3000, true],
  ["1 000,50", 1001, true],
  ["2,5", 3, true],
  ["0,49", 0, true],
  ["5.", 5, true],
  ["-2.5", -2, true],
  ["-0,5", 0, true],
  ["500 ₽", 500, true],
  ["\u202a1\u202f500,50 ₽\u202c", 1501, true],
  ["500 руб.", 500, true],
  ["1 500,50 руб.", 1501, true],
  [1234.5, 1235, true],
  ["abc", 0, false],
  ["-", 0, false],
  ["5-", 0, false],
  ["5о00", 500, false],
  ["5,000", 5, false],
  ["1,234,567", 1, false],
  ["1.234,56", 0, false],
  ["−500", 500, false],
  ["1e3", 13, false],
  ["500+300", 500300, false],
  ["3\t1500", 31500, false],
  ["\t1500\t", 1500, true],
])("«%s» reads as %d; meant so: %s", (typed, amount, isMeant) => {
  expect([parseMoney(typed), isMoneyText(typed)]).toEqual([amount, isMeant]);
});

test.each([0, 7, 999, 1000, 42_050, 1_234_567, -1234])(
  "%d is written as the browser itself writes it in Russian",
  (amount) => {
    const byBrowser = (currency: string) => currencyFormatter(currency, "ru-RU").format(amount).replace("-", "−");
    expect(["RUB", "KZT"].map((currency) => formatAmount(amount, currency, "ru-RU"))).toEqual(
      ["RUB", "KZT"].map(byBrowser),
    );
    // Grouping leaves the plain hyphen on -1234, as the browser does, so no minus is replaced
    // here.
    expect(groupedDigits(amount)).toBe(new Intl.NumberFormat("ru-RU").format(amount));
  },
);
