/*
 * Joins the reading and writing routes of expenses into one list.
 */
import { readRoutes } from "./reads";
import { writeRoutes } from "./writes";

export const routes = [...readRoutes, ...writeRoutes];
