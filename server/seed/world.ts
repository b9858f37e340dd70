/*
 * Builds the world that the server holds at its start. Each city is put together from its place in
 * the list, with a team, rates, points and a stretch of history that ends on the city's present
 * day. The steps build on each other: later cities can use the first one, accounts read the
 * cities' employees, and the substitute's grant needs both an account and a city. The terms of the
 * cities are settled after that, and the archived city joins at the very end.
 */
import type { SalaryRates } from "../../contracts/salary";
import { addMonthsIso } from "../../lib/domain/calendar";
import { cityDateIso, cityOperationalDateIso, cityWallClock } from "../../lib/domain/dates";
import { SALARY_RATES_FALLBACK } from "../../lib/domain/salary";
import { DAY_MS } from "../../lib/durations";
import { KNOWN_CITIES } from "../../lib/settings";
import { giveCity } from "../access/grants";
import { addCity } from "../cities/new-city";
import { effectiveShares, presentTerms } from "../cities/shares";
import { secondCardOf, withDuplicates } from "../duplicates/seed";
import { randomHex } from "../ground/bytes";
import type { City, CitySeed, World } from "../ground/world";
import { seedCards } from "../team/seed";
import { seedAccounts, seedEmployees } from "./people";
import { randomFor } from "./random";

export type WorldSize = "usual" | "large";

interface CityLife extends Pick<CitySeed, "shiftsPerDay" | "fortune"> {
  /**
   * Both bounds can be drawn, so equal ones fix the size of the team.
   */
  team: readonly [least: number, most: number];
}

/** By place: the default city, a resort, a town, a small town that lags behind, and one with money of its own. */
const USUAL_LIVES: readonly CityLife[] = [
  { team: [11, 14], shiftsPerDay: [6, 8] },
  { team: [11, 14], shiftsPerDay: [9, 11], fortune: 1.06 },
  { team: [11, 12], shiftsPerDay: [4, 6] },
  { team: [9, 10], shiftsPerDay: [3, 5], fortune: 0.84 },
  { team: [12, 13], shiftsPerDay: [6, 8], fortune: 0.94 },
];
const LARGE_LIFE: CityLife = { team: [70, 70], shiftsPerDay: [60, 60] };

const SIZES = {
  usual: { cities: KNOWN_CITIES.length, lives: USUAL_LIVES, historyMonths: 6 },
  large: { cities: 40, lives: [LARGE_LIFE], historyMonths: 24 },
};

const POINTS = ["Набережная", "Сквер у фонтана", "Парк «Сосны»", "Причал", "Аллея мастеров", "Вокзальная"];
const RUSSIA = { countryCode: "RU", currencyCode: "RUB", locale: "ru-RU" };
const KAZAKHSTAN = { countryCode: "KZ", currencyCode: "KZT", locale: "ru-KZ" };

const TENGE_PER_ROUBLE = 6;

/** The regional manager's sign-in, by the city's place. */
const REGIONALS = ["regional", "regional", "regional", "regional2", "regional2"];

/** It was given up before anybody worked in it. */
const CLOSED_CITY = { code: "lesogorsk", title: "Лесогорск", timezone: "Europe/Moscow", country_code: "RU" };

/** Below it lie the fixed ids of the seeds. */
const FIRST_ID = 100_000;

/**
 * Scales both bounds of each level and leaves the other rates as they are. With a scale of 6,
 * bounds of 100 and 200 would become 600 and 1200. The result is a new object, so the shared
 * fallback is not changed.
 */
function seedRates(moneyScale: number): SalaryRates {
  const bounds = Object.entries(SALARY_RATES_FALLBACK.bounds).map(([level, [lower, upper]]) => [
    level,
    [lower * moneyScale, upper * moneyScale],
  ]);
  return { ...SALARY_RATES_FALLBACK, bounds: Object.fromEntries(bounds) };
}

function seedCity(world: World, index: number, size: WorldSize): City {
  const id = String(index + 1);
  // Used for a place beyond KNOWN_CITIES: index 9 would give id 10 and the code city10.
  const further = { code: `city${id}`, title: `Город ${id}`, timezone: "Europe/Moscow" };
  const { code, title, timezone } = KNOWN_CITIES[index] ?? further;
  // The team's size is drawn before the points are shuffled. Swapping the two would change both
  // for every city but the first, whose points are not drawn.
  const random = randomFor(code);
  const isHome = index === 0;
  const regional = REGIONALS[index] ?? "";
  const inKazakhstan = timezone === "Asia/Almaty";
  const moneyScale = inKazakhstan ? TENGE_PER_ROUBLE : 1;
  const start = new Date(world.startedAt);
  // Both are taken in the city's own time zone, so two cities can start on different dates.
  const [today, { time }] = [cityOperationalDateIso(timezone, start), cityWallClock(timezone, start)];
  const { lives, historyMonths } = SIZES[size];
  // The lives repeat when there are more cities than lives. In the large world index % 1 is 0, so
  // all 40 cities share one.
  const { team: teamSize, shiftsPerDay, fortune } = lives[index % lives.length] ?? LARGE_LIFE;
  // History begins on the first of a month: a start on 15 September with 6 months goes back to 1
  // March, which is 198 days.
  const firstDate = `${addMonthsIso(today.slice(0, 7), -historyMonths)}-01`;
  const historyDays = (Date.parse(today) - Date.parse(firstDate)) / DAY_MS;
  const team = seedEmployees({ id, code }, random.between(...teamSize), isHome);
  // The admin share belongs to the first city and the regional director's to the second. A
  // regional share goes with each place that has a sign-in in REGIONALS.
  const shares = { admin: isHome ? 0.3 : 0, regional: regional ? 0.05 : 0, regionalDirector: index === 1 ? 0.05 : 0 };
  const salaryRates = seedRates(moneyScale);
  // The first city keeps all six points in their order, the others get four of them, shuffled.
  const points = isHome ? [...POINTS] : random.shuffled(POINTS).slice(2);
  const terms = { shares: effectiveShares({ shares }), salaryRates };
  const secondCard = index === 1 ? secondCardOf(id, team) : undefined;
  const seed = { index, today, time, historyDays, shiftsPerDay, fortune, moneyScale, team, secondCard, points, terms };
  // While the first city is being made, world.cities[0] is still undefined, so withDuplicates gets
  // no other city to work with.
  return {
    world,
    id,
    code,
    title,
    timezone,
    ...(inKazakhstan ? KAZAKHSTAN : RUSSIA),
    shares,
    regionalTelegram: regional,
    regionalDirectorTelegram: shares.regionalDirector ? "regional2" : "",
    employees: withDuplicates(seed, seedCards(seed), world.cities[0]),
    salaryRates,
    seed,
    cursor: 1,
  };
}

/** Somebody looks after another city for the colleague who is away. */
function seedSubstitute(world: World): void {
  const [, city] = world.cities;
  const [owner, substitute] = ["owner", "manager2"].map((name) => world.accounts.find(({ login }) => login === name));
  // The grant is left out without an error when the second city or either account is missing.
  if (!city || !owner || !substitute) return;
  const expiresOn = cityDateIso(city.timezone, new Date(world.startedAt + 9 * DAY_MS));
  giveCity(world, { account: substitute, city, expiresOn, source: "person", by: owner.fullName });
}

/** The same on every start, but placed around the clock's present. The default city comes first. */
export function seedWorld(options: { size: WorldSize; demoPassword: string; now(): number }): World {
  const { size, demoPassword, now } = options;
  // The clock stays a function, while startedAt is a single reading of it that all seeded cities
  // share.
  const world: World = {
    now,
    startedAt: now(),
    epoch: randomHex(8),
    cities: [],
    accounts: [],
    sessions: [],
    lastId: FIRST_ID,
    cursor: 1,
    intents: 0,
    mapKey: "",
  };
  // Each city is pushed before the next one is made, because seedCity looks at world.cities[0].
  for (let index = 0; index < SIZES[size].cities; index++) world.cities.push(seedCity(world, index, size));
  world.accounts = seedAccounts(world.cities, demoPassword);
  seedSubstitute(world);
  // Copied into the existing terms object, so whatever already holds that object sees the new
  // values too.
  for (const city of world.cities) Object.assign(city.seed.terms, presentTerms(city));
  // Added after the accounts and the loop above, so it appears in no account's list of cities and
  // its terms are not set here.
  if (size === "usual") addCity(world, CLOSED_CITY).isArchived = true;
  return world;
}
