import { expect, test } from "vitest";
import { leftToPay, overpaidOf } from "./payouts";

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
