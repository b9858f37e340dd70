/*
 * Joins the gallery routes of the cabinet, the client links and the reviews into one list.
 */
import { cabinetRoutes } from "./cabinet";
import { clientLinkRoutes } from "./client-link";
import { reviewRoutes } from "./review";

export const routes = [...cabinetRoutes, ...clientLinkRoutes, ...reviewRoutes];
