/*
 * Checks how a day's cities are ranked and summed, what the drawer says when finance is missing,
 * and how the money sheet is read. The ranking and drawer tests share one day and five cities, so
 * a change to either fixture moves the expected numbers of several tests. Drawer tests look for
 * pieces of the markup, not its whole.
 */
import { expect, test } from "vitest";
import type { CityDayFinance, DirectorDay } from "../../../contracts/director";
import type { DayFinanceCity } from "../reads/data";
import { dirbDrawerHtml } from "./drawer";
import { dirbDayCities } from "./money-sheet";
import { networkDay } from "./network-day";

const NOTHING = {
  photoSalary: 0,
  traineeSalary: 0,
  net: 0,
  admin: 0,
  regional: 0,
  adExpense: 0,
  expense: 0,
  bonus: 0,
  referralBonus: 0,
  regionalDirectorShare: 0,
  transfer: 0,
};
const DAY: DirectorDay = { ...NOTHING, date: "2026-07-15", oborot: 900, dirExpense: 0, net: 400, openCities: ["OPEN"] };

/**
 * Null stands for finance that did not load; a partial record is laid over zeros.
 */
function city(code: string, fin: Partial<CityDayFinance> | null): DayFinanceCity {
  return { code, title: code, fin: fin && { ...NOTHING, sum: 0, ...fin }, finStatus: fin ? "ok" : "unavailable" };
}

/**
 * Two cities have only zeros, but "open" is among the day's unclosed ones and keeps its row while
 * "idle" drops out. Four rows remain.
 */
const CITIES = [
  city("lost", null),
  city("idle", {}),
  city("open", {}),
  city("spender", { sum: 600, expense: 100, transfer: 50 }),
  city("refunded", { sum: 300, expense: -300 }),
];

// An unknown metric ranks by turnover, 600 + 300. For expense, 100 and -300 total -200, yet their
// magnitude is 400.
test.each([
  ["no such metric", ["spender", "refunded", "open", "lost"], 900, 900],
  ["expense", ["refunded", "spender", "open", "lost"], -200, 400],
  ["bonus", ["spender", "refunded", "open", "lost"], 0, 0],
])("ranked by %s", (metric, order, total, magnitude) => {
  const network = networkDay(DAY, CITIES, metric);
  expect([network.rows.map(({ code }) => code), network.total(network.metric.key), network.magnitude]).toEqual([
    order,
    total,
    magnitude,
  ]);
});

test("a day with a city missing says so and gives no net", () => {
  const { markup } = dirbDrawerHtml(networkDay(DAY, CITIES, "sum"), []);
  // One of four rows lacks finance, and only "refunded" has turnover without a transfer.
  for (const text of ["3 из 4 городов", "нужны данные всех городов", "одного города не загрузились", "1 без отправки"])
    expect(markup).toContain(text);
  expect(markup).not.toContain("маржа");
});

test("only a city that is still worked in offers to open its day", () => {
  const { markup } = dirbDrawerHtml(networkDay(DAY, CITIES, "sum"), [{ code: "spender" }]);
  expect(markup).toContain("refunded");
  expect(markup.match(/data-dirb-go-day="\w+"/g)).toEqual(['data-dirb-go-day="spender"']);
});

test("the money sheet gives a day's cities by the nearest head above it, without the total", () => {
  // The first date stands above any head and gives nothing. The nearer head wins despite its
  // spaces and lower case, the blank cell counts as 0 and is dropped, and 40 is the total.
  const grid = [
    ["01.07.2026", 1, 2, 3],
    ["Дата", "А", "Б", "Итого"],
    [" дата ", "В", "Г", "Д", "Итого"],
    ["11.07.2026", 10, "", 30, 40],
  ];
  expect(dirbDayCities(grid, "2026-07-01")).toEqual([]);
  expect(dirbDayCities(grid, "2026-07-11")).toEqual([
    { title: "Д", val: 30 },
    { title: "В", val: 10 },
  ]);
});
