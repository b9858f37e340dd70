/*
 * Offers the director's read routes as one new array.
 */
import { readRoutes } from "./reads";

export const routes = [...readRoutes];
