import type { ExpenseCategory } from "../../contracts/expense-files";
import { FINB_BASE_CATS } from "../../lib/domain/expenses";
import { RETIRED_CATEGORY } from "../expenses/seed";
import { worldRecords } from "../ground/records";

/** One catalogue for all cities. An expense holds its category as a text, so nothing done here changes history. */
export const categoriesOf = worldRecords((): ExpenseCategory[] =>
  [...FINB_BASE_CATS, "Набор фотографов", RETIRED_CATEGORY].map((name, place) => ({
    id: `c${place + 1}`,
    name,
    sortOrder: place + 1,
    active: name !== RETIRED_CATEGORY,
  })),
);
