import type { PortalGear } from "../../../contracts/portal-today";
import { auditTrail } from "../../ground/audit";
import { isManagement } from "../../ground/rights";
import type { Author, City, Employee } from "../../ground/world";
import { runningDay } from "../../workday/days";
import { saveShift } from "../../workday/shifts";
import { ownShifts, presentShift } from "../own-day";
import { powerbanksOf } from "./records";

const gearTrail = auditTrail<{ city: City; employee: Employee }>({
  entity: "employee",
  right: isManagement,
  describe: ({ city, employee: { id, fullName, camera } }) => ({
    id,
    city,
    fields: { camera, powerbank: powerbanksOf(city.world).has(id) },
    target: { route: "team", employeeId: id, employeeName: fullName },
  }),
});

/** A camera goes onto today's shift, where the manager sees it, and onto the card, from which the next shift takes it. */
export function saveGear(author: Author, city: City, employee: Employee, changed: Partial<PortalGear>): void {
  const { camera = employee.camera, powerbank } = changed;
  const day = runningDay(city.world, city);
  const shift = presentShift(day, ownShifts(day, employee));
  if (changed.camera && shift && !day.closedWith) saveShift(author, day, { id: shift.id, camera });
  gearTrail.changed(author, { city, employee }, { action: "employee.update" }, () => {
    employee.camera = camera;
    if (powerbank !== undefined) powerbanksOf(city.world)[powerbank ? "add" : "delete"](employee.id);
  });
}
