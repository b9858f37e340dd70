/*
 * Builds the parts of the director's screen from one shared `Director` and returns them as a flat
 * list. The factories are not given each other, so what the parts have in common goes through that
 * object. Creating a part can already bind listeners, as the payroll does, so a second call would
 * bind them again.
 */
import { createCityAudit } from "./analytics/city-audit/part";
import { createAnalytics } from "./analytics/view";
import { createCities } from "./cities";
import { createMonthClosure } from "./closure";
import type { Director, Part } from "./context";
import { createDays } from "./days";
import { createFinanceView } from "./finance/view";
import { createPlans } from "./frame/plans";
import { createExpenseSplit, createFlags, createOverview } from "./overview";
import { createPayroll } from "./payroll";
import { createTransfersPanel } from "./transfers";

/** In the order in which they are painted. */
export function createParts(director: Director): Part[] {
  return [
    // «Планы»
    createPlans(director),

    // «Сводка» and «Города»
    createFlags(director),
    createOverview(director),
    createExpenseSplit(director),
    createDays(director),
    createCities(director),

    // «Зарплаты» and «Переводы»
    createPayroll(director),
    createTransfersPanel(director),

    // «Финансы»
    createMonthClosure(director),
    createFinanceView(director),

    // «Аналитика»
    createAnalytics(director),
    createCityAudit(director),
  ];
}
