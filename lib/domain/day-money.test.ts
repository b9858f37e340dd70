/*
 * Checks how a day's takings are divided into the net, the pay of three leading roles and the
 * transfer that remains. Each row names only what differs from a usual day, so its numbers show
 * the effect of that one change.
 */
import { expect, test } from "vitest";
import { divideDay, leaderPay } from "./day-money";

const SHARES = { admin: 0.35, regional: 0.05, regionalDirector: 0.02 };

// biome-ignore format: a table
test.each([
  { case: "a usual day", net: 8000, pay: [2800, 400, 160], transfer: 4640 },
  { case: "in tenge, after the shares have changed", sum: 72_001, shares: { admin: 0.31, regional: 0.07, regionalDirector: 0 }, net: 70_001, pay: [21_700, 4900, 0], transfer: 43_401 },
  { case: "an exact half that binary fractions would lose", sum: 7350, net: 5350, pay: [1873, 268, 107], transfer: 3102 },
  { case: "a city without a regional manager sends more", shares: { admin: 0.35, regional: 0, regionalDirector: 0 }, net: 8000, pay: [2800, 0, 0], transfer: 5200 },
  { case: "a refund is earned by all", expense: -1000, net: 9000, pay: [3150, 450, 180], transfer: 5220 },
  { case: "advertising and a penalty move the transfer alone", adExpense: 5000, penalty: 500, net: 8000, pay: [2800, 400, 160], transfer: 140 },
  { case: "nobody pays for a loss", expense: 9000, net: -1000, pay: [0, 0, 0], transfer: -1000 },
  { case: "a refund on a date without work", sum: 0, photoSalary: 0, traineeSalary: 0, referralBonus: 0, bonus: 0, expense: -900, net: 900, pay: [315, 45, 18], transfer: 522 },
])("$case", ({ net, pay, transfer, shares = SHARES, ...amounts }) => {
  // With these costs a usual day leaves 10000 - 1200 - 300 - 200 - 300 = 8000, and after pay of
  // 2800, 400 and 160 the transfer is 4640.
  const costs = { photoSalary: 1200, traineeSalary: 300, referralBonus: 200, bonus: 300, expense: 0 };
  // The row's amounts are spread last so that they override the defaults.
  const divided = divideDay({ sum: 10_000, ...costs, adExpense: 0, penalty: 0, ...amounts }, shares);
  // The roles stand in the order of the `pay` column.
  const paid = (["admin", "regional", "director"] as const).map((role) => leaderPay(divided, role));
  expect([divided.net, paid, divided.transfer]).toEqual([net, pay, transfer]);
});
