import type { ExpenseCategory } from "../../contracts/expense-files";
import { categoryKey, FINB_BASE_CATS } from "../../lib/domain/expenses";
import { RETIRED_CATEGORY } from "../expenses/seed";
import { worldRecords } from "../ground/records";
import type { World } from "../ground/world";

const FIRST_NAMES = [...FINB_BASE_CATS, "Набор фотографов", RETIRED_CATEGORY];
const idAt = (place: number) => `c${place + 1}`;

export const RENT_CATEGORY = idAt(FIRST_NAMES.indexOf("Аренда"));

/** One catalogue for all cities. An expense holds its category as a text, so nothing done here changes history. */
export const categoriesOf = worldRecords("expense-categories.categories", (): ExpenseCategory[] =>
  FIRST_NAMES.map((name, place) => ({
    id: idAt(place),
    name,
    sortOrder: place + 1,
    active: name !== RETIRED_CATEGORY,
  })),
);

/** The ids by all names that were ever given up, and by the first ones. */
const formerNames = worldRecords(
  "expense-categories.formerNames",
  () => new Map(FIRST_NAMES.map((name, place) => [categoryKey(name), idAt(place)])),
);

export function renameCategory(world: World, category: ExpenseCategory, name: string): void {
  formerNames(world).set(categoryKey(category.name), category.id);
  category.name = name;
}

/** The category that an expense's text means by now, or meant before it was renamed. */
export function categoryIdOf(world: World, text: string): string {
  const named = categoriesOf(world).find(({ name }) => categoryKey(name) === categoryKey(text));
  return named?.id ?? formerNames(world).get(categoryKey(text)) ?? "";
}
