/*
 * Joins the routes for expenses, pay-ins, shares and debts into one list.
 */
import { debtRoutes } from "./debts";
import { expenseRoutes } from "./expenses";
import { payInRoutes } from "./pay-ins";
import { balancesRoute, sharesRoute } from "./shares";

export const routes = [...expenseRoutes, ...payInRoutes, balancesRoute, sharesRoute, ...debtRoutes];
