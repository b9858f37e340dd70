/*
 * Feeds the readers raw records whose fields vary in name, unit and type, and checks the single
 * shape that comes out. One input mixes camel and snake case, whole units and hundredths, numbers
 * as text, and gaps, so a single case covers several fallbacks. Since toMatchObject compares just
 * the fields it is given, a value that must be absent or unknown gets an assertion of its own.
 */
import { expect, test } from "vitest";
import { readCityDuel, readPhotographerDuel } from "./duel-records";
import { readDuelTower } from "./duel-tower";

test("a photographers' duel that has only minor units, and one winner of several, reads like any other", () => {
  const duel = readPhotographerDuel({
    id: 7,
    status: "finished",
    stake: { mode: "Fixed", amountMinor: 50_000 },
    participants: [
      { employee_id: 11, full_name: "Анна", revenueMinor: 300_000, check_count: "4", salary: null },
      { employeeId: "12", name: "Тимур", revenue: "1500.00", win_salary: 900 },
    ],
    winnerEmployeeIds: [11],
  });
  expect(duel).toMatchObject({
    id: "7",
    kind: "photo_pair",
    status: "settled",
    currencyCode: "RUB",
    winnerEmployeeId: "11",
    stakeMode: "fixed",
    stakeAmount: 500,
    transfer: 500,
    revenueGap: 1500,
    canFinish: false,
    participants: [
      { employeeId: "11", name: "Анна", revenue: 3000, scoreMinor: 300_000, checkCount: 4, averageCheck: 750 },
      { employeeId: "12", revenue: 1500, winSalary: 900 },
    ],
  });
  // A null salary must come out as undefined; as 0 it would read like a real salary.
  expect(duel.participants[0]?.salary).toBeUndefined();
});

test("a share of the salary is the stake, also where the mode is not named", () => {
  // No mode is given, so the 10 per cent of the first participant alone turns the default "fixed"
  // into "percentage".
  const { stakeMode, stakePercent } = readPhotographerDuel({ participants: [{ stakePercent: 10 }, {}] });
  expect([stakeMode, stakePercent]).toEqual(["percentage", 10]);
});

test("the tower is ordered by wins and money, equal ones share a place, and the viewer's own row is found in it", () => {
  // Rows 1 and 2 are equal in wins and net, so the name orders them, Ада before Яна. Both take
  // place 1, and the next row takes 3.
  const rows = [
    { employee_id: 3, wins: 5, net: 300, is_self: true },
    { employee_id: 1, name: "Яна", wins: 5, net: 900 },
    { employee_id: 2, name: "Ада", wins: 5, net: 900 },
  ];
  const { items, self } = readDuelTower({ items: rows }, "city", "RUB");
  expect(items.map(({ employeeId, rank }) => [employeeId, rank])).toEqual([
    ["2", 1],
    ["1", 1],
    ["3", 3],
  ]);
  expect(self).toMatchObject({ employeeId: "3", rank: 3 });
});

test("a duel of cities finds its sides, windows and leaders wherever they stand; an unknown score stays unknown", () => {
  // The second side has a phrase for its captain, so the name is looked up here by city code.
  const captains = { aksai: [{ name: "Олег Нурланов" }] };
  const duel = readCityDuel(
    {
      id: 9,
      status: "active",
      challenger: { cityCode: "zarechye", cityTitle: "Заречье", revenueMinor: 1_000_000, exitCount: 4 },
      opponent: { code: "aksai", name: "Аксай", captainName: "Не назначен", exits: 2 },
      window: { mode: "timed", durationMinutes: 60 },
      localWindowB: { businessDate: "2026-07-16", startLocal: "14:00" },
      metric: "revenue_per_exit",
    },
    captains,
  );
  expect(duel).toMatchObject({
    kind: "city_pair",
    duelMode: "timed",
    durationMinutes: 60,
    metric: "revenue_per_exit",
    participants: [
      { city: "zarechye", cityName: "Заречье", revenue: 10_000, exits: 4, revenuePerExit: 2500 },
      { city: "aksai", captainName: "Олег Нурланов", businessDate: "2026-07-16", localStart: "14:00" },
    ],
  });
  expect(duel.participants[1]?.revenue).toBeNaN();
});
