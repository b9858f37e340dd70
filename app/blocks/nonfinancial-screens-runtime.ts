import { publish } from "../../lib/publish";
import { createRegistry } from "./registry";
import { startAcademy } from "./screens/academy";
import { startAnalysisRail } from "./screens/analysis-rail";
import { startAnalyticsModule } from "./screens/analytics-module";
import { startEmployeeAccessProfile } from "./screens/employee-access-profile";
import { startHiringEquipmentConfig } from "./screens/hiring-equipment-config";
import { startHiringNavigation } from "./screens/hiring-navigation";
import { startHiringRail } from "./screens/hiring-rail";
import { startHomeModule } from "./screens/home-module";
import { startInventoryEmployeeConfig } from "./screens/inventory-employee-config";
import { startInventoryModule } from "./screens/inventory-module";
import { startInventoryRail } from "./screens/inventory-rail";
import { startShiftPlanningAdmin } from "./screens/shift-planning-admin";
import { startShiftSelfService } from "./screens/shift-self-service";
import { startShiftsRail } from "./screens/shifts-rail";
import { startStaffOperations } from "./screens/staff-operations";
import { startTasksModule } from "./screens/tasks-module";

const STARTERS = {
  "inventory-employee-config": startInventoryEmployeeConfig,
  "hiring-equipment-config": startHiringEquipmentConfig,
  "shift-self-service": startShiftSelfService,
  academy: startAcademy,
  "employee-access-profile": startEmployeeAccessProfile,
  "staff-operations": startStaffOperations,
  "analytics-module": startAnalyticsModule,
  "tasks-module": startTasksModule,
  "inventory-module": startInventoryModule,
  "hiring-navigation": startHiringNavigation,
  "home-module": startHomeModule,
  "inventory-rail": startInventoryRail,
  "analysis-rail": startAnalysisRail,
  "hiring-rail": startHiringRail,
  "shifts-rail": startShiftsRail,
  "shift-planning-admin": startShiftPlanningAdmin,
};

export const nonFinancialScreensRuntime = publish(
  "TarkelNonFinancialScreensRuntime",
  createRegistry(STARTERS, "Unknown nonfinancial runtime block: "),
);

declare global {
  var TarkelNonFinancialScreensRuntime: typeof nonFinancialScreensRuntime | undefined;
}
