import type { ExpenseCategory } from "../../contracts/expense-files";
import { worldRecords } from "../ground/records";

const NAMES = ["Реклама", "Аренда", "Техника", "Реф. система", "ЗП", "коррекция", "Прочее", "Канцелярия"];
const SWITCHED_OFF = "Транспорт";

/** One catalogue for all cities. An expense holds its category as a text, so nothing done here changes history. */
export const categoriesOf = worldRecords((): ExpenseCategory[] =>
  [...NAMES, "Набор фотографов", SWITCHED_OFF].map((name, place) => ({
    id: `c${place + 1}`,
    name,
    sortOrder: place + 1,
    active: name !== SWITCHED_OFF,
  })),
);
