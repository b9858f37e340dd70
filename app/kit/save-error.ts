import { isPauseOver } from "../../lib/async";
import { expose, globals } from "../../lib/globals";

/** When the network drops, every row of the day fails in the same breath: one toast says it all. */
const QUIET_MS = 8000;

let lastToastAt = 0;

export function reportWorkdaySaveError(message?: string | null): void {
  globals.setWorkdaySaveState("error");
  if (!isPauseOver(lastToastAt + QUIET_MS, QUIET_MS)) return;
  lastToastAt = Date.now();
  globals.showToast(message || "Не удалось сохранить в базу", "error");
}

expose({ reportWorkdaySaveError });
