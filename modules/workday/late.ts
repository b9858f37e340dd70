// What the day's first frame does without: closing, proofs, periods, reports and the review of bot checks.
import { sleep, waitAtMost } from "../../lib/async";
import { closest } from "../../lib/dom/dom";
import { nextPaint } from "../../lib/dom/first-frame";
import { globals } from "../../lib/globals";
import { later } from "../../lib/net/later";

/** What only paints is called in passing: without a network its part may not come, and `untilWired` makes up for it. */
function inPassing(paint: () => Promise<void>): () => void {
  return () => void paint().catch((error) => console.warn("[workday] a late part failed to load", error));
}

export const changeAddonIssue = later(() => import("./addons"), "changeAddonIssue");
export const openAddonCorrection = later(() => import("./addons/addon-correction"), "openAddonCorrection");
export const renderCheckDeliveryAttention = inPassing(
  later(() => import("./check-delivery/attention-board"), "renderCheckDeliveryAttention"),
);
export const openCheckDeliveryIncident = later(
  () => import("./check-delivery/incident-opener"),
  "openCheckDeliveryIncident",
);
export const handleChecksBoardClick = later(() => import("./check-delivery"), "handleChecksBoardClick");
export const revealRecord = later(() => import("./reveal"), "revealRecord");
export const renderWorkdayReceipt = inPassing(later(() => import("./proofs"), "renderWorkdayReceipt"));
export const updateFinanceMetrics = inPassing(later(() => import("./proofs/finance-metrics"), "updateFinanceMetrics"));
export const loadWorkdayReceipts = later(() => import("./proofs/receipt-reads"), "loadWorkdayReceipts");
export const exitRangeMode = later(() => import("./range-reports/range-mode"), "exitRangeMode");
export const loadWorkRange = later(() => import("./range-reports/range-mode"), "loadWorkRange");

const wireLateParts = later(() => import("./late-parts"), "wireLateParts");

/** These buttons can be pressed from the first frame on, and their listeners come with the parts. */
const LATE_CONTROLS = [
  "[data-close-shift], #reopenShiftButton, #rangeToggle, #shiftReportButton, #reportsSummaryButton, #workdayWaiting",
  "#betaChecks :is([data-edit-check-adm], [data-delete-check-adm]), [data-rev-chip]",
].join();
const LOADS_PATIENCE_MS = 1500;
const RETRY_MS = 3000;

async function untilWired(): Promise<void> {
  for (;;) {
    try {
      await wireLateParts();
      renderWorkdayReceipt();
      updateFinanceMetrics();
      return renderCheckDeliveryAttention();
    } catch (error) {
      console.warn("[workday] the late parts failed to load", error);
      await sleep(RETRY_MS);
    }
  }
}

/** After what the day itself reads. A press that comes before its part brings it at once, and counts then. */
export async function startLateParts(page: HTMLElement): Promise<void> {
  const listening = new AbortController();
  const pressed = new Promise<HTMLElement>((resolve) => {
    const hold = (event: Event) => {
      const control = closest(event, LATE_CONTROLS);
      if (control) resolve(control);
    };
    page.addEventListener("click", hold, { signal: listening.signal });
  });
  await nextPaint();
  const firstLoads = waitAtMost(globals.firstLoads(), LOADS_PATIENCE_MS);
  await Promise.race([pressed, firstLoads]);
  await untilWired();
  listening.abort();
  (await Promise.race([pressed, undefined]))?.click();
}
