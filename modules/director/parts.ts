import { createCities } from "./cities";
import type { Director, Part } from "./context";
import { createDays } from "./days";
import { createPlans } from "./frame/plans";
import { createExpenseSplit, createFlags, createOverview } from "./overview";

/** In the order in which they are painted. */
export function createParts(director: Director): Part[] {
  return [
    // «Планы»
    createPlans(),

    // «Сводка» and «Города»
    createFlags(director),
    createOverview(director),
    createExpenseSplit(director),
    createDays(director),
    createCities(director),

    // «Зарплаты» and «Переводы»

    // «Финансы»

    // «Аналитика»
  ];
}
