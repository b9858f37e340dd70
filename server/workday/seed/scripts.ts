// What happens on a seeded day. Times are minutes since the midnight that begins the business date.
import { seededProducts } from "../../addon-products/records";
import type { City, Employee } from "../../ground/world";
import type { Random } from "../../seed/random";

export interface ShiftScript {
  employee: Employee;
  point: string;
  start: number;
  /** Absent while the shift runs or waits. */
  end?: number;
  /** Money is in roubles here; a city with another currency multiplies it. */
  plan: number;
  takings: number;
  checkCount: number;
  lastCheck: number;
  /** How much the checks exceed the takings. */
  shortfall?: number;
  /** Of a first day: the trainer's place in the team. */
  trainer?: number;
  movesTo?: { point: string; at: number };
  doubleCheck?: { amount: number; at: number };
  /** Product's place in the list, units issued, units sold. */
  addons?: [product: number, issued: number, sold: number][];
}

export function at(time: string): number {
  return Number(time.slice(0, 2)) * 60 + Number(time.slice(3));
}

/** Running days are written for this moment. */
export const SCRIPTED_NOW = at("18:42");

type Row = [point: string, start: string, plan: number, takings: number, checks: number, lastCheck: string];

/** One of everything that a manager meets in an evening, in the order of the default city's team. */
const HOME_EVENING: [...Row, Partial<ShiftScript>?][] = [
  [
    "Набережная",
    "11:00",
    12000,
    11400,
    14,
    "18:31",
    {
      addons: [
        [0, 5, 2],
        [1, 3, 0],
      ],
    },
  ],
  ["Сквер у фонтана", "12:00", 8000, 7850, 10, "18:26", { addons: [[1, 3, 2]] }],
  ["Парк «Сосны»", "12:30", 6000, 4600, 6, "18:05", { shortfall: 600, doubleCheck: { amount: 500, at: at("17:51") } }],
  ["Набережная", "13:00", 5000, 2750, 4, "17:22", { movesTo: { point: "Причал", at: at("16:00") } }],
  ["Парк «Сосны»", "14:00", 5000, 1900, 3, "18:38", { trainer: 0 }],
  ["Аллея мастеров", "18:00", 3000, 0, 0, "18:00"],
  ["Парк «Сосны»", "19:00", 5000, 0, 0, "19:00"],
  ["Вокзальная", "11:00", 6000, 6300, 9, "17:16", { end: at("17:30") }],
  ["Причал", "11:00", 5000, 5450, 8, "17:44", { end: at("18:00") }],
];

export function homeEvening(city: City): ShiftScript[] {
  return HOME_EVENING.flatMap(([point, start, plan, takings, checkCount, lastCheck, more], place) => {
    const employee = city.seed.team[place];
    if (!employee) return [];
    return { employee, point, start: at(start), plan, takings, checkCount, lastCheck: at(lastCheck), ...more };
  });
}

export const USUAL_PLANS: Readonly<Record<string, number>> = { PRO: 10000, SSH: 8000, SH: 6000, IF: 5000 };

/** The first hour for which anybody can be booked. */
export const FIRST_START = at("11:00");

export function randomShift(random: Random, city: City, employee: Employee, date: string): ShiftScript {
  const plan = USUAL_PLANS[employee.level] ?? 4000;
  const isWeekend = [0, 6].includes(new Date(date).getUTCDay());
  const planned = at("10:00") + 30 * random.between(0, 8);
  const start = Math.max(planned, FIRST_START);
  const fullEnd = planned + 30 * random.between(12, 17);
  const isRunning = date === city.seed.today && fullEnd > SCRIPTED_NOW;
  const until = isRunning ? SCRIPTED_NOW : fullEnd;
  const luck = ((random.between(55, 125) + (isWeekend ? 25 : 0)) / 100) * (city.seed.fortune ?? 1);
  const takings = Math.round((plan * luck * (until - planned)) / (fullEnd - planned) / 50) * 50;
  const sells = seededProducts(city).length > 0 && random.chance(0.25);
  return {
    employee,
    point: random.pick(city.seed.points),
    start,
    end: isRunning ? undefined : fullEnd,
    plan,
    takings,
    checkCount: Math.max(1, Math.round(takings / 750)),
    lastCheck: until - random.between(3, 45),
    addons: sells ? [[random.between(0, seededProducts(city).length - 1), 3, random.between(1, 3)]] : [],
  };
}
