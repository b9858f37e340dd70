/*
 * Pins down how a city's facts and plan become reasons, an urgency level, a place in the list and
 * a line of weather. The cases start from one city without trouble and change only the fields they
 * are about, so an expected reason can come only from that change. The rules for reasons and
 * levels run as a table, and ordering, grouping and search get tests of their own. The weather
 * test replaces the clock, because its text depends on the current moment.
 */
import { expect, test, vi } from "vitest";
import type { WeatherDay, WeatherReport } from "../../contracts/weather";
import { parseWeatherReport } from "../../lib/domain/weather/report";
import { arrange, byUrgency, type City, cardsOf, cityLevel, isShown, type Plan, reasonsFor } from "./cities";
import { weatherText } from "./weather";

/**
 * Chosen so that no plan reason applies: the amount is above 0, the counts of trouble are 0 and
 * the first-day plan is complete.
 */
const PLAN: Plan = {
  amount: 5_000_000,
  isAutomatic: false,
  revision: 1,
  people: 4,
  atRisk: 0,
  unresolved: 0,
  blockers: 0,
  team: 5_000_000,
  firstDay: { count: 0, amount: 0, isComplete: true },
  interviews: 0,
  note: "",
  approval: { state: "pending", isApproved: false, by: "", at: "" },
  isStale: false,
};

/**
 * Both dates are the same day, so the server's and the staff's reasons count. The spreads below
 * are shallow: a changed `plan` or `server` replaces the whole nested object.
 */
const CITY: City = {
  code: "severogorsk",
  title: "Северогорск",
  businessDate: "2026-07-16",
  planDate: "2026-07-16",
  timezone: "Europe/Moscow",
  currency: "RUB",
  takings: 100,
  addons: 0,
  checks: 1,
  averageCheck: 100,
  staff: { worked: 1, workingNow: 1, withoutTime: 0, confirmed: 1, tentative: 0 },
  day: { exists: true, closed: false },
  server: { isCritical: false, risk: 0, reasons: [] },
  tasks: undefined,
  owners: [],
  scopeKind: "",
  plan: PLAN,
  planError: "",
};

const staffing = { code: "staffing_gap", text: "Не вышли: 2" };
const critical = (...reasons: City["server"]["reasons"]) => ({ server: { isCritical: true, risk: 1, reasons } });
const emptyPlan = { ...PLAN, amount: 0, isAutomatic: true, revision: 0, people: 0 };

// Each row gives a name, the change, the expected codes in order and the level. In the weather row
// the code is dropped from the reasons, yet the level still reads it from the server's own list,
// which turns "critical" into "attention". Tomorrow's row skips the server's reasons altogether,
// so nothing is left to report.
test.each<[string, Partial<City>, string[], string]>([
  ["all is well", {}, [], "healthy"],
  ["the server's critical", critical(staffing), ["staffing_gap"], "critical"],
  [
    "trouble that may be the weather",
    { ...critical(staffing, { code: "weather_staffing", text: "Дождь" }) },
    ["staffing_gap"],
    "attention",
  ],
  ["tomorrow's plan", { ...critical(staffing), planDate: "2026-07-17" }, [], "healthy"],
  ["no facts and no plan", { takings: null, plan: undefined }, ["facts_unknown", "plan_unknown"], "insufficient_data"],
  ["an automatic 0 that nobody planned", { plan: emptyPlan }, ["plan_missing"], "attention"],
  ["a 0 that somebody entered", { plan: { ...emptyPlan, isAutomatic: false } }, [], "healthy"],
  [
    "remarks behind an unclear roster",
    { plan: { ...PLAN, unresolved: 3, blockers: 2 } },
    ["plan_unresolved"],
    "attention",
  ],
  [
    "the server's word for the same thing",
    { ...critical({ code: "plan_risk", text: "Риск" }), plan: { ...PLAN, atRisk: 1 } },
    ["plan_risk"],
    "critical",
  ],
])("%s", (_, change, codes, level) => {
  const city = { ...CITY, ...change };
  expect([reasonsFor(city).map(({ code }) => code), cityLevel(city)]).toEqual([codes, level]);
});

test("the most urgent first, and known cards stay where they are while somebody is busy with them", () => {
  const city = (code: string, title: string, change: Partial<City> = {}) => ({ ...CITY, code, title, ...change });
  const cities = [
    city("b", "Боровск"),
    city("a", "Аксай"),
    city("k", "Кедровск", critical(staffing)),
    city("z", "Заречье", { takings: null }),
  ];
  // Кедровск is critical, Заречье merely lacks a fact, and the two healthy cities follow by title.
  expect(byUrgency(cities).map(({ code }) => code)).toEqual(["k", "z", "a", "b"]);

  const cards = cardsOf(cities, undefined);
  // Only the first three cards are placed, so "z" is a newcomer later on.
  const placed = arrange(cards.slice(0, 3), [], false);
  const calmed = cards.map((card) => (card.code === "k" ? { ...card, server: CITY.server } : card));
  const codes = (keys: string[]) => keys.map((key) => key.split("|")[0]);
  // Held: "k" has calmed down but stays on top, and the newcomer goes to the end, although it is
  // now the most urgent.
  expect(codes(arrange(calmed, placed, true))).toEqual(["k", "a", "b", "z"]);
  // Released: missing facts come first, then the three healthy cities by title.
  expect(codes(arrange(calmed, placed, false))).toEqual(["z", "a", "b", "k"]);
});

test("in the whole network a city stands under each of its managers, and a search finds it by its title", () => {
  const manager = (uid: number, displayName: string) => ({
    uid,
    displayName,
    businessRoles: [],
    workingAdministrator: false,
  });
  const shared = { ...CITY, owners: [manager(7, "Яна"), manager(8, "Анна")] };
  const cards = cardsOf([shared, { ...CITY, code: "x", title: "Ольхово" }], "all");
  const order = arrange(cards, [], false);
  // Groups go by the Russian order of names: Анна, then «Назначение не подтверждено» for the city
  // without owners, then Яна. The uid in the key keeps the two cards of one city apart.
  expect(order).toEqual(["severogorsk|2026-07-16|8", "x|2026-07-16|unassigned", "severogorsk|2026-07-16|7"]);
  expect(cards.filter((card) => isShown(card, { search: "северо", filter: "all" }))).toHaveLength(2);
  expect(cards.filter((card) => isShown(card, { search: "", filter: "no-plan" }))).toEqual([]);
});

/**
 * The minimum rises by one degree a day, 10 and then 11, so a text reveals which day it was taken
 * from.
 */
function reportOf(...dates: string[]): WeatherReport {
  const days = dates.map(
    (date, index): Partial<WeatherDay> => ({ date, temperatureMinC: 10 + index, temperatureMaxC: 20 }),
  );
  return parseWeatherReport({ available: true, city: { code: "Severogorsk" }, days, provider: "Прогноз" });
}

test("a plan is shown the weather of its own day, and the running night that of the calendar's", () => {
  // Only `Date` is replaced; real timers go on running.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-07-16T18:00:00+03:00") });
  const report = reportOf("2026-07-16", "2026-07-17");
  const text = (planDate: string) => weatherText({ ...CITY, planDate }, { report, at: Date.now() });
  const rest = "Осадки неизвестны · Прогноз";
  expect([text("2026-07-16"), text("2026-07-17")]).toEqual([`10…20° · ${rest}`, `11…20° · ${rest}`]);
  expect(text("2026-07-20")).toBe("Прогноз на дату недоступен");

  // Two in the morning of the 17th, while the plan is still that of the 16th: the minimum of 11
  // shows that the second day was used.
  vi.setSystemTime(new Date("2026-07-17T02:00:00+03:00"));
  expect(text("2026-07-16")).toBe(`17 июля · ночная смена · 11…20° · ${rest}`);
  vi.useRealTimers();
});
