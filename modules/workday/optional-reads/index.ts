// What the workday shows beside the shifts. None of it ever holds up the rows, the money or a write.
import type { WorkdayContext } from "../context";
import { createInboxRead } from "./delivery-inbox";
import { createDuelsRead } from "./duels";

export function createOptionalReads(context: WorkdayContext) {
  return { ...createDuelsRead(context), loadCheckDeliveryInbox: createInboxRead(context) };
}
