/*
 * Joins the route lists of board, templates, requests and availability into one exported array.
 */
import { availabilityRoutes } from "./availability";
import { boardRoutes } from "./board";
import { requestRoutes } from "./requests";
import { templateRoutes } from "./templates";

export const routes = [...boardRoutes, ...templateRoutes, ...requestRoutes, ...availabilityRoutes];
