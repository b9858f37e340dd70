import type { SalaryRates } from "../../contracts/salary";
import { addDaysIso, cityOperationalDateIso, cityWallClock } from "../../lib/domain/dates";
import { SALARY_RATES_FALLBACK } from "../../lib/domain/salary";
import { KNOWN_CITIES } from "../../lib/settings";
import { seedGamification } from "../gamification/seed";
import type { City, World } from "../ground/world";
import { seedTasks } from "../tasks/seed";
import type { Product } from "../workday/records";
import { seedIncidents } from "../workday/seed/incidents";
import { seedAccounts, seedEmployees } from "./people";
import { randomFor } from "./random";

export type WorldSize = "usual" | "large";

const SIZES = {
  usual: { cities: KNOWN_CITIES.length, team: [11, 14], shiftsPerDay: [6, 8], historyDays: 60 },
  large: { cities: 40, team: [70, 70], shiftsPerDay: [60, 60], historyDays: 730 },
} as const;

const POINTS = ["Набережная", "Сквер у фонтана", "Парк «Сосны»", "Причал", "Аллея мастеров", "Вокзальная"];
const RUSSIA = { countryCode: "RU", currencyCode: "RUB", locale: "ru-RU" };
const KAZAKHSTAN = { countryCode: "KZ", currencyCode: "KZT", locale: "ru-KZ" };

const TENGE_PER_ROUBLE = 6;

/** Name, kind, recommended price, the price below which a sale is flagged. */
const PRODUCTS = [
  ["Магнит с фото", "Сувенир", 400, 300],
  ["Фоторамка", "Рамка", 500, 400],
  ["Брелок", "Сувенир", 300, 200],
] as const;

function seedProducts(moneyScale: number): Product[] {
  return PRODUCTS.map(([name, category_label, price, alertPrice], index) => ({
    id: String(index + 1),
    name,
    category_label,
    image_url: "",
    recommended_price_minor: price * moneyScale * 100,
    alert_price_minor: alertPrice * moneyScale * 100,
    commissionPct: 25,
  }));
}

function seedRates(moneyScale: number): SalaryRates {
  const bounds = Object.entries(SALARY_RATES_FALLBACK.bounds).map(([level, [lower, upper]]) => [
    level,
    [lower * moneyScale, upper * moneyScale],
  ]);
  return { ...SALARY_RATES_FALLBACK, bounds: Object.fromEntries(bounds) };
}

function seedCity(index: number, size: WorldSize, now: number): City {
  const id = String(index + 1);
  const further = { code: `city${id}`, title: `Город ${id}`, timezone: "Europe/Moscow" };
  const { code, title, timezone } = KNOWN_CITIES[index] ?? further;
  const random = randomFor(code);
  const isHome = index === 0;
  const hasRegional = index < 3;
  const inKazakhstan = timezone === "Asia/Almaty";
  const moneyScale = inKazakhstan ? TENGE_PER_ROUBLE : 1;
  const { date, time } = cityWallClock(timezone, new Date(now));
  const { shiftsPerDay, historyDays } = SIZES[size];
  const [smallestTeam, largestTeam] = SIZES[size].team;
  const employees = seedEmployees({ id, code }, random.between(smallestTeam, largestTeam), isHome);
  return {
    id,
    code,
    title,
    timezone,
    ...(inKazakhstan ? KAZAKHSTAN : RUSSIA),
    shares: { admin: isHome ? 0.3 : 0, regional: hasRegional ? 0.05 : 0, regionalDirector: index === 1 ? 0.05 : 0 },
    regionalTelegram: hasRegional ? "regional" : "",
    regionalDirectorTelegram: "",
    employees,
    points: isHome ? [...POINTS] : random.shuffled(POINTS).slice(2),
    salaryRates: seedRates(moneyScale),
    products: index === 2 ? [] : seedProducts(moneyScale),
    seed: { today: cityOperationalDateIso(timezone, new Date(now)), time, historyDays, shiftsPerDay, moneyScale },
    days: new Map(),
    deliveries: [],
    guardedChecks: [],
    tasks: seedTasks(index, employees, date),
    hiring: {
      newLeads: 3 + index * 2,
      interviewDates: [-1, 0, 0, 1, 2].slice(0, 5 - (index % 4)).map((days) => addDaysIso(date, days)),
    },
    cursor: 1,
  };
}

/** The same on every start, but placed around the clock's present. The default city comes first. */
export function seedWorld(options: { size: WorldSize; demoPassword: string; now(): number }): World {
  const { size, demoPassword, now } = options;
  const cities = Array.from({ length: SIZES[size].cities }, (_unused, index) => seedCity(index, size, now()));
  if (cities[1]) seedIncidents(cities[1], now());
  const accounts = seedAccounts(cities, demoPassword);
  return {
    now,
    cities,
    accounts,
    sessions: [],
    passkeys: [],
    gamification: seedGamification(),
    storedReplies: new Map(),
    cursor: 1,
  };
}
