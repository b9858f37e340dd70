import { addDaysIso } from "../../lib/domain/dates";
import type { Employee, Task } from "../ground/world";

const TITLES = [
  "Заказать фотобумагу",
  "Отдать объектив в ремонт",
  "Продлить пропуск на набережную",
  "Пересчитать рамки и магниты",
  "Провести стажировку новичка",
];

/** Three of the usual chores, not the same three in every city. */
export function seedTasks(cityIndex: number, employees: readonly Employee[], today: string): Task[] {
  return employees.slice(0, 3).map(({ fullName }, place) => ({
    title: TITLES[(cityIndex * 2 + place) % TITLES.length] ?? "",
    assignee: fullName,
    dueDate: addDaysIso(today, 1 + place * 2),
  }));
}
