import { isManagement, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import { cabinetRoutes } from "./cabinet";
import { commandRoutes } from "./commands";
import { rivalScores, windowEnds } from "./course";
import { dayReadRoutes } from "./day-reads";
import { funnelRoutes } from "./funnel";
import { leagueRoutes } from "./league";
import { practiceEnds, practiceRoutes } from "./practice";
import { seasonRoutes } from "./seasons";
import { templateRoutes } from "./templates";

export const routes = [
  ...dayReadRoutes,
  ...commandRoutes,
  ...leagueRoutes,
  ...seasonRoutes,
  ...templateRoutes,
  ...practiceRoutes,
  ...funnelRoutes,
  ...cabinetRoutes,
  // The workday asks for the staff's ratings beside its duels. This server holds none.
  read("GET /api/ratings/employees", { who: isManagement, find: namedCity, reply: () => ({ ok: true, rows: [] }) }),
];

export const dueWork = [windowEnds, rivalScores, practiceEnds];
