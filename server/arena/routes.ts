/*
 * Joins the arena's routes and its timed work, each defined in a neighbouring module, into two
 * flat lists. It adds no logic, so a new module takes effect here only once it is listed.
 */
import { cabinetRoutes } from "./cabinet";
import { commandRoutes } from "./commands";
import { changedLeaders, rivalScores, windowEnds } from "./course";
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
];

export const dueWork = [changedLeaders, windowEnds, rivalScores, practiceEnds];
