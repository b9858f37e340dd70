/*
 * Links the script with which employees choose shifts and state availability, and publishes its
 * binder and effects as globals.
 */
import { SHIFT_DAYS } from "../../../lib/domain/shift-board";
import { linkModule } from "../link";
import { exposeUntyped, forwardWords, operationsOf } from "../untyped";

export function startShiftSelfService(): void {
  const slots = linkModule({
    name: "TarkelShiftSelfService",
    file: "shift-self-service",
    load: "use",
    publishReady: "deferred",
    bridge: {
      ...forwardWords(`getState addDaysIso mondayOf portalTodayIso portalWeekLabel portalDayLabel withPortalAs
        skeletonHtml readJsonSafe escapeHtml showToast`),
      // The table is no function and cannot be forwarded by name like `mondayOf` above, which the
      // shift planning starter publishes.
      getShiftDays: () => SHIFT_DAYS,
    },
  });
  exposeUntyped(
    operationsOf(slots, {
      binder: "bindShiftSelfServiceEvents",
      effects:
        "loadMySlots renderMySlots enrollSlot withdrawEnroll loadMyAvailability renderAvailability cycleAvailability",
    }),
  );
}
