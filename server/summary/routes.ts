/*
 * Answers the month summary and the obzvon progress for management, and joins them with the
 * targets, notes, payments and exports routes into one list. A summary request without a month
 * gets the current one.
 */
import { isManagement, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import { exportRoutes } from "./exports";
import { askedMonth, monthSummary, obzvonProgress } from "./month";
import { noteRoutes } from "./notes";
import { paymentRoutes } from "./payments";
import { targetRoutes } from "./targets";

export const routes = [
  read("GET /api/summary", {
    who: isManagement,
    find: namedCity,
    reply: ({ input }, { city }) => monthSummary(city, askedMonth(city, input.month)),
  }),
  read("GET /api/obzvon-summary", {
    who: isManagement,
    find: namedCity,
    reply: (_call, { city }) => obzvonProgress(city),
  }),
  ...targetRoutes,
  ...noteRoutes,
  ...paymentRoutes,
  ...exportRoutes,
];
