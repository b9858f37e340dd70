/*
 * Serves the health report to accounts that manage users, without asking for a city.
 */
import { managesUsers, noCity } from "../ground/rights";
import { read } from "../ground/route";
import { systemHealth } from "./health";

export const routes = [
  read("GET /api/system/health", {
    who: managesUsers,
    find: noCity,
    reply: systemHealth,
  }),
];
