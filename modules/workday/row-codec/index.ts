import type { WorkdayRow } from "../../../contracts/workday";
import { blankRow, rowIsEmpty } from "../../../lib/domain/workday-row";
import { publish } from "../../../lib/publish";
import type { WorkdayContext } from "../context";
import { hasLocalRouteDraft, referralFingerprint, rowFingerprint, rowIdentityFingerprint } from "./compare";
import { rowToShiftPayload } from "./payload";
import { rowFromDraft, rowFromShift } from "./read-row";

/** The one place that knows the shape of a row: on screen, in a draft and on the wire. */
function create(context: WorkdayContext) {
  const blank = (scope = context.getActiveWorkdayScope()) => blankRow(context.bridge.createId(), scope);
  return Object.freeze({
    newRow: () => blank(),
    normalizeRow: (stored: unknown, scope?: string) => rowFromDraft(stored, blank(scope)),
    dbShiftToRow: (shift: unknown, scope?: string) => rowFromShift(shift, blank(scope)),
    rowToShiftPayload: (row: WorkdayRow) => rowToShiftPayload(row, context.state.dayId),
    rowIsEmpty,
    hasLocalRouteDraft,
    rowFingerprint,
    rowIdentityFingerprint,
    referralFingerprint,
  });
}

export const workdayRowCodec = publish("TarkelWorkdayRowCodec", { create });
