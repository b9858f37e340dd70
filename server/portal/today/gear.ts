import type { PortalGear } from "../../../contracts/portal-today";
import { auditTrail } from "../../ground/audit";
import { isManagement } from "../../ground/rights";
import type { Author, City, Employee } from "../../ground/world";
import { shiftAt } from "../../workday/checks";
import { runningDay } from "../../workday/days";
import { saveShift } from "../../workday/shifts";
import { ownShifts } from "../own-day";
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

/** Onto today's shift, where the manager sees it, and onto the card, from which the next shift takes it. */
export function saveGear(author: Author, city: City, employee: Employee, { camera, powerbank }: PortalGear): void {
  const day = runningDay(city.world, city);
  const shift = shiftAt(day, ownShifts(day, employee));
  if (shift && !day.closedWith) {
    saveShift(author, day, { id: shift.id, camera });
  }
  gearTrail.changed(author, { city, employee }, { action: "employee.update" }, () => {
    employee.camera = camera;
    powerbanksOf(city.world)[powerbank ? "add" : "delete"](employee.id);
  });
}
