// What the day's first frame does without: closing, proofs, periods, reports and the review of bot checks.
import { sleep } from "../../lib/async";
import { closest } from "../../lib/dom/dom";
import { later } from "../../lib/net/later";

export const changeAddonIssue = later(() => import("./addons"), "changeAddonIssue");
export const openAddonCorrection = later(() => import("./addons/addon-correction"), "openAddonCorrection");
export const renderCheckDeliveryAttention = later(
  () => import("./check-delivery/attention-board"),
  "renderCheckDeliveryAttention",
);
export const openCheckDeliveryIncident = later(
  () => import("./check-delivery/incident-opener"),
  "openCheckDeliveryIncident",
);
export const handleChecksBoardClick = later(() => import("./check-delivery"), "handleChecksBoardClick");
export const renderWorkdayReceipt = later(() => import("./proofs"), "renderWorkdayReceipt");
export const updateFinanceMetrics = later(() => import("./proofs/finance-metrics"), "updateFinanceMetrics");
export const loadWorkdayReceipts = later(() => import("./proofs/receipt-reads"), "loadWorkdayReceipts");
export const exitRangeMode = later(() => import("./range-reports/range-mode"), "exitRangeMode");
export const loadWorkRange = later(() => import("./range-reports/range-mode"), "loadWorkRange");

const wireLateParts = later(() => import("./late-parts"), "wireLateParts");

/** These buttons are in the page from the start, and their listeners come with the parts. */
const LATE_CONTROLS = "[data-close-shift], #reopenShiftButton, #rangeToggle, #shiftReportButton, #reportsSummaryButton";
const RETRY_MS = 3000;

async function untilWired(): Promise<void> {
  for (;;) {
    try {
      return await wireLateParts();
    } catch (error) {
      console.warn("[workday] the late parts failed to load", error);
      await sleep(RETRY_MS);
    }
  }
}

/** A press that comes before its part waits for it. */
export async function startLateParts(page: HTMLElement): Promise<void> {
  let pressed: HTMLElement | null = null;
  const hold = (event: Event) => {
    pressed = closest(event, LATE_CONTROLS) ?? pressed;
  };
  page.addEventListener("click", hold);
  await untilWired();
  page.removeEventListener("click", hold);
  // Read through a function: the compiler does not see the listener's writes.
  const held = ((): HTMLElement | null => pressed)();
  if (held?.isConnected) held.click();
}
