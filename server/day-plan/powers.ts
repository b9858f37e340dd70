// A 403 erases a device's saved data, so a capability is offered by the very rule that admits the command.
import type { DayPlanCapabilities } from "../../contracts/day-plan";
import { holdsCity } from "../cities/holders";
import { isManagement, type Right, roleOf } from "../ground/rights";
import type { Account, City } from "../ground/world";
import type { Day } from "../workday/records";

const mayEditPlan: Right = (account) =>
  isManagement(account) && !account.rights.read_only_admin && !account.rights.mustChangePassword;

/** The owner, the regional manager who holds the city, and its regional director. */
export function mayApprovePlan(account: Account, city: City): boolean {
  return mayEditPlan(account) && (roleOf(account) === "owner" || holdsCity(account, city));
}

/** A city's points are its regional manager's, and not the director's above. */
export function mayManagePoints(account: Account, city: City): boolean {
  return mayEditPlan(account) && (roleOf(account) === "owner" || holdsCity(account, city, "regional"));
}

export function capabilitiesOf(account: Account, day: Day): DayPlanCapabilities {
  const canEdit = mayEditPlan(account) && !day.closedWith && !day.city.isArchived;
  return {
    canEdit,
    canSetCityPlan: canEdit,
    canPrepareWorkflow: canEdit,
    canApprove: canEdit && mayApprovePlan(account, day.city),
  };
}
