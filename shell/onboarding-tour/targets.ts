import { sleep } from "../../lib/async";
import { isRendered } from "../../lib/dom/dom";
import type { TourStep } from "./tracks";

const TARGET_WAIT_MS = 1800;
const POLL_MS = 75;

/** The phone's closed drawer is laid out, but not visible. */
function isUsable(element: Element): boolean {
  return isRendered(element) && getComputedStyle(element).visibility === "visible";
}

/** The selectors are tried in their own order, not in the page's. */
function firstUsable(selectors = ""): HTMLElement | null {
  const matches = selectors.split(",").flatMap((one) => (one ? [...document.querySelectorAll<HTMLElement>(one)] : []));
  return matches.find(isUsable) ?? null;
}

export function tourTarget(step: TourStep): HTMLElement | null {
  return firstUsable(step.target);
}

/** A step that opens its own screen or tab cannot be judged before it has done so. */
export function isStepAvailable(step: TourStep): boolean {
  return Boolean(!step.target || step.route || step.tab || tourTarget(step));
}

/** Opens the step's screen and tab and gives its target some time to be painted. */
export async function reachTarget(step: TourStep, route: string, isWanted: () => boolean): Promise<void> {
  if (step.route && step.route !== route) location.hash = step.route;
  let tabToOpen = step.tab;
  for (let waited = 0; waited < TARGET_WAIT_MS && isWanted(); waited += POLL_MS) {
    const tab = firstUsable(tabToOpen);
    if (tab) tabToOpen = undefined;
    if (tab && !tab.matches('[aria-selected="true"]')) tab.click();
    if (!tabToOpen && (!step.target || tourTarget(step))) return;
    await sleep(POLL_MS);
  }
}
