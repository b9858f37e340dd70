import { cabinetRoutes } from "./cabinet";
import { clientLinkRoutes } from "./client-link";

export const routes = [...cabinetRoutes, ...clientLinkRoutes];
