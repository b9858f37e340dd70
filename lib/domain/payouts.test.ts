import { expect, test } from "vitest";
import { leftToPay, overpaidOf } from "./payouts";

test.each([
  ["nothing paid", { payout: 5000, paid: 0 }, 5000, 0],
  ["corrected downwards after it was paid", { payout: 5000, paid: 7922 }, 0, 2922],
  ["the next decade after it", { payout: 21953, paid: 0, surplusBeside: 2922 }, 19031, 0],
  ["that decade, paid with the rest", { payout: 21953, paid: 19031, surplusBeside: 2922 }, 0, 0],
  ["one whose pay another's surplus covers", { payout: 2000, paid: 0, surplusBeside: 2000 }, 0, 0],
  ["a duel's debt", { payout: -500, paid: 0 }, 0, 0],
  ["hundredths", { payout: 5000, paid: 5000.3 }, 0, 0],
])("of a decade: %s", (_case, row, left, overpaid) => {
  expect([leftToPay(row, false), overpaidOf(row, false)]).toEqual([left, overpaid]);
});

test("a month is paid by its decades, a decade not by the month", () => {
  const row = { payout: 5000, paid: 1000, paidOverlapping: 4700 };
  expect([leftToPay(row, true), overpaidOf(row, true)]).toEqual([0, 700]);
  expect([leftToPay(row, false), overpaidOf(row, false)]).toEqual([4000, 0]);
  expect(leftToPay({ payout: 9000, paid: 0, paidOverlapping: 3000, surplusBeside: 500 }, true)).toBe(5500);
});
