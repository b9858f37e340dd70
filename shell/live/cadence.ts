import { isNarrowScreen } from "../../lib/dom/dom";

/** How long a screen that says nothing else may go without a reload while nothing seems to change. */
export const USUAL_RELOAD_MS = 3500;
/** Of a screen whose full read is heavy, a move of the cursor asks no more often than this whether it concerns it. */
export const PROBE_GAP_MS = 5000;

/** How often the live refresh looks. */
export function liveSyncIntervalMs(): number {
  const { saveData, effectiveType = "" } = navigator.connection ?? {};
  if (saveData || /(^|-)2g$/.test(effectiveType)) return 8000;
  return isNarrowScreen() ? 5000 : 1200;
}
