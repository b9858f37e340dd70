import { debtRoutes } from "./debts";
import { expenseRoutes } from "./expenses";
import { payInRoutes } from "./pay-ins";
import { sharesRoute } from "./shares";

export const routes = [...expenseRoutes, ...payInRoutes, sharesRoute, ...debtRoutes];
