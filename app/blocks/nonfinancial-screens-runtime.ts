/*
 * Publishes a registry that starts the employee access profile and staff operations blocks by
 * name. A started block is not run again, and an unknown name throws with the prefix given here.
 */
import { publish } from "../../lib/publish";
import { createRegistry } from "./registry";
import { startEmployeeAccessProfile } from "./screens/employee-access-profile";
import { startStaffOperations } from "./screens/staff-operations";

const STARTERS = {
  "employee-access-profile": startEmployeeAccessProfile,
  "staff-operations": startStaffOperations,
};

export const nonFinancialScreensRuntime = publish(
  "TarkelNonFinancialScreensRuntime",
  createRegistry(STARTERS, "Unknown nonfinancial runtime block: "),
);

declare global {
  var TarkelNonFinancialScreensRuntime: typeof nonFinancialScreensRuntime | undefined;
}
