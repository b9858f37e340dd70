// The way from a case to its record on the record's own screen.
import type { Host } from "../../contracts/host";
import { isIsoDate } from "../../lib/domain/dates";
import { globals } from "../../lib/globals";
import type { Issue } from "./issue";

/** A refused switch of the city or the day ends it: the person stays in the centre. */
export async function openSource(host: Host, { city, target }: Issue): Promise<void> {
  const { route, businessDate = "", entityType, entityId, shiftId, checkId } = target;
  if (city && city !== host.city.code() && !(await host.city.select(city))) return;
  if (route === "today" && isIsoDate(businessDate) && !(await globals.openBusinessDate(businessDate))) return;
  const record = checkId ? { kind: "check", id: checkId } : shiftId ? { kind: "shift", id: shiftId } : undefined;
  await host.reveal(route, { ...target, ...(record ?? { kind: entityType, id: entityId }) });
}
