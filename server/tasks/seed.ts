import { addDaysIso } from "../../lib/domain/dates";
import type { City } from "../ground/world";

const TITLES = [
  "Заказать фотобумагу",
  "Отдать объектив в ремонт",
  "Продлить пропуск на набережную",
  "Пересчитать рамки и магниты",
  "Провести стажировку новичка",
];

/** Three of the usual chores, not the same three in every city. */
export function seedTasks({ employees, seed }: City) {
  return employees.slice(0, 3).map(({ fullName }, place) => ({
    title: TITLES[(seed.index * 2 + place) % TITLES.length] ?? "",
    assignee: fullName,
    dueDate: addDaysIso(seed.today, 1 + place * 2),
  }));
}
