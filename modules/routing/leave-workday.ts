import type { StillCurrent } from "../../contracts/globals/shell";
import { hasConflict } from "../../lib/domain/workday-row";
import { errorMessage } from "../../lib/parse";
import type { RouterBridge } from "./router-bridge";

const REFUSAL = "Раздел не переключён: изменения рабочего дня ещё не подтверждены сервером.";

/** Whatever is unconfirmed lies in the device's outbox, which sends it from any screen. */
function onlyQueuedWritesRemain(bridge: RouterBridge): boolean {
  if (!bridge.hasPendingWorkdayWrites()) return true;
  const { rows, _offlinePlanClientKey } = bridge.state;
  const unsynced = rows.filter((row) => row._unsynced || row._pendingSave);
  if (!unsynced.length) return Boolean(_offlinePlanClientKey);
  return unsynced.every((row) => row._offlinePendingClientKey && !hasConflict(row));
}

async function flush(bridge: RouterBridge): Promise<boolean> {
  try {
    return (await bridge.flushWorkdayPending()) !== false;
  } catch (error) {
    bridge.reportWorkdaySaveError(errorMessage(error));
    return false;
  }
}

/**
 * Settles the open day before another screen hides it. Waiting helps only while the server can be reached:
 * without a network the edits stay in the draft and the person may go.
 */
export async function mayLeaveWorkday(bridge: RouterBridge, isNewest: StillCurrent): Promise<boolean> {
  if (navigator.onLine && (await flush(bridge))) return true;
  if (!isNewest()) return false;
  if (!navigator.onLine || onlyQueuedWritesRemain(bridge)) {
    bridge.saveDraft();
    return true;
  }
  bridge.showToast(`${REFUSAL} ${bridge.pendingSaveError()}`.trim(), "error");
  return false;
}
