import { addonSaleRoutes } from "./addon-sales";
import { checkRoutes } from "./checks";

export const routes = [...checkRoutes, ...addonSaleRoutes];
