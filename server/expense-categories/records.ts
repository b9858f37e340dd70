import type { ExpenseCategory } from "../../contracts/expense-files";
import { categoryKey, FINB_BASE_CATS } from "../../lib/domain/expenses";
import { RETIRED_CATEGORY } from "../expenses/seed";
import { worldRecords } from "../ground/records";
import type { World } from "../ground/world";

const FIRST_NAMES = [...FINB_BASE_CATS, "Набор фотографов", RETIRED_CATEGORY];
const idOfFirst = (name: string) => `c${FIRST_NAMES.findIndex((each) => categoryKey(each) === categoryKey(name)) + 1}`;

export const RENT_CATEGORY = idOfFirst("Аренда");

/** One catalogue for all cities. An expense holds its category as a text, so nothing done here changes history. */
export const categoriesOf = worldRecords((): ExpenseCategory[] =>
  FIRST_NAMES.map((name, place) => ({
    id: `c${place + 1}`,
    name,
    sortOrder: place + 1,
    active: name !== RETIRED_CATEGORY,
  })),
);

/** The category that an expense's text means by now, or meant before it was renamed. */
export function categoryIdOf(world: World, text: string): string {
  const named = categoriesOf(world).find(({ name }) => categoryKey(name) === categoryKey(text));
  return named?.id ?? idOfFirst(text);
}
