import { cityWallClockToMs } from "../../lib/domain/dates";
import { HOUR_MS } from "../../lib/durations";
import type { City } from "../ground/world";
import { seededFile } from "../seed/files";
import { daysBack, isForgotten, seededDates } from "../seed/history";
import { randomFor } from "../seed/random";
import type { Expense } from "./records";

type Line = Pick<Expense, "category" | "comment" | "amount"> & Partial<Expense>;

/** Category, comment, least and most in hundreds of roubles. */
const EVERYDAY = [
  ["Канцелярия", "Фотобумага", 6, 18],
  ["Канцелярия", "Конверты и визитки", 3, 8],
  ["Техника", "Чернила для принтера", 9, 24],
  ["Техника", "Карта памяти", 7, 14],
  ["Аренда", "Место на точке", 15, 30],
  ["Прочее", "Такси с оборудованием", 3, 7],
  ["", "Вода для смены", 2, 4],
] as const;

/** Comment and hiring source: what is booked without one is in no cost of a hire. */
const ADVERTISING = [
  ["Объявления о наборе", ""],
  ["Продвижение вакансии", "avito"],
  ["Листовки", "flyers"],
] as const;

/** One of everything that a manager meets in a month, by days before the start. */
const HOME_LINES: Readonly<Record<number, Line[]>> = {
  2: [
    { category: "Техника", comment: "Аккумулятор для камеры", amount: 1900, approval: "pending" },
    { kind: "ad", category: "Реклама", comment: "Продвижение вакансии", amount: 1500, hiringSourceCode: "avito" },
  ],
  4: [
    { category: "Канцелярия", comment: "Фотобумага", amount: 1400 },
    { category: "Прочее", comment: "Обед для команды", amount: 2600, approval: "rejected" },
  ],
  5: [{ category: "коррекция", comment: "Возврат за бракованную бумагу", amount: -800 }],
  9: [{ category: "Техника", comment: "Новый принтер и камера", amount: 54_000 }],
};

/** Other cities' queues: approvers have not yet come to these days. */
const UNDECIDED_DAYS = [0, 3, 6];
const DAYS_WITH_RECEIPTS = 45;
const MOST_PER_DAY = 4;
const HOURS_TO_DECIDE = 5;

/** Switched off in the catalogue; older records still carry it. */
export const RETIRED_CATEGORY = "Транспорт";
const DAYS_SINCE_RETIREMENT = 30;

/** On the running day nothing is bought before there are takings to pay it from. */
const FIRST_BOUGHT_AT = "13:00";

const APPROVER = "Виктор Лерант";
/** Who keeps the book, by the city's place in the network. */
const AUTHORS = ["Ольга Громова", "Оксана Селезнёва", "Роман Юрьев", "Айгуль Сарсенова", "Айгуль Сарсенова"];

function linesOf(city: City, date: string, back: number): Line[] {
  const isHome = city.seed.index === 0;
  // The default city's running day and the one before it are told by their scripts alone.
  if (isHome && (back < 2 || HOME_LINES[back])) return HOME_LINES[back] ?? [];
  const random = randomFor(`${city.code} ${date} expenses`);
  const waits = (!isHome && UNDECIDED_DAYS.includes(back)) || isForgotten(city, date);
  const lines: Line[] = [];
  if (waits || random.chance(0.6)) {
    const [category, comment, least, most] = random.pick(EVERYDAY);
    const approval = waits ? "pending" : random.chance(0.05) ? "rejected" : "approved";
    const isRetired = category === "Прочее" && back > DAYS_SINCE_RETIREMENT;
    lines.push({
      category: isRetired ? RETIRED_CATEGORY : category,
      comment,
      amount: random.between(least, most) * 100,
      approval,
    });
  }
  if (random.chance(0.22)) {
    const [comment, hiringSourceCode] = random.pick(ADVERTISING);
    lines.push({
      kind: "ad",
      category: "Реклама",
      comment,
      hiringSourceCode,
      amount: random.between(2, 6) * 500,
      approval: waits ? "pending" : "approved",
    });
  }
  return lines;
}

/** Always the same for a city and a date, ids included. */
export function seedExpensesOfDate(city: City, date: string): Expense[] {
  if (!city.seed.points.length) return [];
  const back = daysBack(city, date);
  if (back === 0 && city.world.startedAt < cityWallClockToMs(date, FIRST_BOUGHT_AT, city.timezone)) return [];
  const { historyDays, moneyScale } = city.seed;
  const createdAt = Math.min(Date.parse(`${date}T12:00Z`), city.world.startedAt);
  const decided = { by: APPROVER, at: Math.min(createdAt + HOURS_TO_DECIDE * HOUR_MS, city.world.startedAt) };
  return linesOf(city, date, back).map((line, place) => ({
    id: `e${city.id}-${(historyDays - back) * MOST_PER_DAY + place + 1}`,
    kind: "expense",
    date,
    approval: "approved",
    hiringSourceCode: "",
    hiringCampaign: "",
    files:
      back <= DAYS_WITH_RECEIPTS && back % 2 === 0
        ? [seededFile(place || (back === 6 && city.seed.index % 2) ? "pdf" : "picture", 1, "Чек", date)]
        : [],
    createdAt,
    createdBy: AUTHORS[city.seed.index % AUTHORS.length] ?? "",
    ...(line.approval !== "pending" && { decided }),
    ...line,
    amount: line.amount * moneyScale,
  }));
}

export function seedExpenses(city: City): Expense[] {
  return seededDates(city).flatMap((date) => seedExpensesOfDate(city, date));
}
