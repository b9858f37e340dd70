import { addonRoutes } from "./addons";
import { businessDayRoutes } from "./business-day";
import { checkCorrectionRoutes } from "./check-corrections";
import { checkGuardRoutes } from "./check-guard";
import { checkRoutes } from "./checks";
import { deliveryInboxRoutes } from "./delivery-inbox";
import { reportRoutes } from "./reports";
import { shiftRoutes } from "./shifts";

export const routes = [
  ...businessDayRoutes,
  ...shiftRoutes,
  ...checkRoutes,
  ...checkCorrectionRoutes,
  ...addonRoutes,
  ...reportRoutes,
  ...deliveryInboxRoutes,
  ...checkGuardRoutes,
];
