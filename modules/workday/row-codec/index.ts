import { blankRow } from "../../../lib/domain/workday-row";
import { newClientKey } from "../../../lib/net/client-key";
import type { WorkdayContext } from "../context";
import { rowFromDraft, rowFromShift } from "./read-row";

/** The one place that knows the shape of a row: on screen, in a draft and on the wire. */
export function createRowCodec(context: WorkdayContext) {
  const blank = (scope = context.getActiveWorkdayScope()) =>
    blankRow(newClientKey(), scope, context.host.city.currency());
  return {
    newRow: () => blank(),
    normalizeRow: (stored: unknown, scope?: string) => rowFromDraft(stored, blank(scope)),
    dbShiftToRow: (shift: unknown, scope?: string) => rowFromShift(shift, blank(scope)),
  };
}
