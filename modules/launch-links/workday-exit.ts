import { isRendered } from "../../lib/dom/dom";
import { globals } from "../../lib/globals";

const ADD_ROW_BUTTONS = ["mobileAddButton", "addRowButton", "emptyAddButton"];

/** The Android widget's "new shift". It asks again for as long as the answer is false. */
export function tryOpenWorkdayExit(): boolean {
  const { dayStatus, dayClosedPersisted } = globals.state;
  if (dayStatus === "closed" || dayClosedPersisted) return false;
  const button = ADD_ROW_BUTTONS.map((id) => document.getElementById(id)).find(
    (one) => one && isRendered(one) && !one.matches(":disabled") && getComputedStyle(one).visibility !== "hidden",
  );
  button?.click();
  return Boolean(button);
}
