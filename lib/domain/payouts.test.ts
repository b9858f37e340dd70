/*
 * Checks the sums and the status of a pay period as tables of named cases. Each row goes through
 * `leftToPay` and `overpaidOf` together, since one balance feeds both; `paidStatusOf` gets bare
 * amounts.
 */
import { expect, test } from "vitest";
import { leftToPay, overpaidOf, paidStatusOf } from "./payouts";

// The month's balance is 9000 − 3000 = 6000, and the 500 beside it leaves 5500. With a paid day
// under correction, 5000 + 2900 − 7922 = −22, so only 22 is overpaid.
test.each([
  ["nothing paid", { payout: 5000, paid: 0 }, 5000, 0],
  ["corrected downwards after it was paid", { payout: 5000, paid: 7922 }, 0, 2922],
  ["the next decade after it", { payout: 21953, paid: 0, surplusBeside: 2922 }, 19031, 0],
  ["that decade, paid with the rest", { payout: 21953, paid: 19031, surplusBeside: 2922 }, 0, 0],
  ["one whose pay another's surplus covers", { payout: 2000, paid: 0, surplusBeside: 2000 }, 0, 0],
  ["paid for it and under another period", { payout: 5000, paid: 1000, paidOverlapping: 4700 }, 0, 700],
  [
    "a month, paid in part by its decades",
    { payout: 9000, paid: 0, paidOverlapping: 3000, surplusBeside: 500 },
    5500,
    0,
  ],
  ["one of whose paid days is being corrected", { payout: 5000, paid: 7922, openPaid: 2900 }, 0, 22],
  ["a duel's debt", { payout: -500, paid: 0 }, 0, 0],
  ["hundredths", { payout: 5000, paid: 5000.3 }, 0, 0],
])("%s", (_case, row, left, overpaid) => {
  expect([leftToPay(row), overpaidOf(row)]).toEqual([left, overpaid]);
});

// While something is left, only real payments make a period "partial": 800 taken off with 1600
// still left stays "unpaid".
test.each([
  ["nothing was paid, and part is taken off", 0, 800, 1600, "unpaid"],
  ["an advance was paid", 500, 0, 1600, "partial"],
  ["the rest was taken off", 1600, 800, 0, "paid"],
  ["all was taken off", 0, 800, 0, "paid"],
  ["nothing was earned", 0, 0, 0, "unpaid"],
])("how a period stands where %s", (_case, paid, takenOff, left, status) => {
  expect(paidStatusOf(paid, takenOff, left)).toBe(status);
});
