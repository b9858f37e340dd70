import { globals } from "../../lib/globals";
import { elements, state } from "../../shell/state";
import { showToast } from "../../shell/toast/toast";

/** What the outbox asks of the page and of the workday. */
export function bindOutbox(tell = showToast): void {
  globalThis.TarkelPWA?.bind({
    getElements: () => elements,
    getState: () => state,
    showToast: tell,
    refreshDayStatus: () => globals.refreshDayStatus(),
  });
}
