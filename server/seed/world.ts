import { addDaysIso, cityDateIso } from "../../lib/dates";
import { KNOWN_CITIES } from "../../lib/settings";
import type { City, World } from "../world";
import { seedAccounts, seedEmployees } from "./people";
import { randomFor } from "./random";

export type WorldSize = "usual" | "large";

const SIZES = {
  usual: { cities: KNOWN_CITIES.length, team: [11, 14] },
  large: { cities: 40, team: [70, 70] },
} as const;

const POINTS = ["Набережная", "Сквер у фонтана", "Парк «Сосны»", "Причал", "Аллея мастеров", "Вокзальная"];
const RUSSIA = { countryCode: "RU", currencyCode: "RUB", locale: "ru-RU" };
const KAZAKHSTAN = { countryCode: "KZ", currencyCode: "KZT", locale: "ru-KZ" };

function seedCity(index: number, size: WorldSize, now: number): City {
  const id = String(index + 1);
  const further = { code: `city${id}`, title: `Город ${id}`, timezone: "Europe/Moscow" };
  const { code, title, timezone } = KNOWN_CITIES[index] ?? further;
  const random = randomFor(code);
  const isHome = index === 0;
  const hasRegional = index < 3;
  const today = cityDateIso(timezone, new Date(now));
  const [smallestTeam, largestTeam] = SIZES[size].team;
  return {
    id,
    code,
    title,
    timezone,
    ...(timezone === "Asia/Almaty" ? KAZAKHSTAN : RUSSIA),
    shares: { admin: isHome ? 0.3 : 0, regional: hasRegional ? 0.05 : 0, regionalDirector: index === 1 ? 0.05 : 0 },
    regionalTelegram: hasRegional ? "regional" : "",
    regionalDirectorTelegram: "",
    employees: seedEmployees({ id, code }, random.between(smallestTeam, largestTeam), isHome),
    points: isHome ? [...POINTS] : random.shuffled(POINTS).slice(2),
    hiring: {
      newLeads: 3 + index * 2,
      interviewDates: [-1, 0, 0, 1, 2].slice(0, 5 - (index % 4)).map((days) => addDaysIso(today, days)),
    },
    cursor: 1,
  };
}

/** The same on every start, but placed around the clock's present. The default city comes first. */
export function seedWorld(options: { size: WorldSize; demoPassword: string; now(): number }): World {
  const { size, demoPassword, now } = options;
  const cities = Array.from({ length: SIZES[size].cities }, (_unused, index) => seedCity(index, size, now()));
  const accounts = seedAccounts(cities, demoPassword);
  return { now, cities, accounts, sessions: [], storedReplies: new Map(), cursor: 1 };
}
