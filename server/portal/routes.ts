import { addonSaleRoutes } from "./addon-sales";
import { boardRoutes } from "./boards/routes";
import { checkRoutes } from "./checks";
import { profileRoutes } from "./profile/routes";
import { todayRoutes } from "./today/routes";

export const routes = [...checkRoutes, ...addonSaleRoutes, ...todayRoutes, ...boardRoutes, ...profileRoutes];
