import type { RememberedViews } from "../../contracts/boards";
import { readStored, writeStored } from "../storage";

// Keys that begin with "tq:" follow the account to its other devices.
const KEYS = {
  teamViewMode: "tq:tmb:mode",
  teamSort: "tq:tmb:sort",
  _dirbDrillMetric: "tq:dirb:drillmetric",
};
const COMPARISON_KEY = "tq:dir:compare";

type NamedView = keyof typeof KEYS;

export function rememberedViews(): RememberedViews {
  return {
    teamViewMode: readStored(KEYS.teamViewMode) ?? undefined,
    teamSort: readStored(KEYS.teamSort) ?? undefined,
    _dirbDrillMetric: readStored(KEYS._dirbDrillMetric) ?? undefined,
    dirCompare: readStored(COMPARISON_KEY) === "1",
  };
}

/** Answers whether anything changed. A choice that the device cannot store still holds for this page. */
export function chooseView<View extends NamedView>(
  views: RememberedViews,
  view: View,
  choice: RememberedViews[View] & string,
): boolean {
  if (!choice || views[view] === choice) return false;
  views[view] = choice;
  writeStored(KEYS[view], choice);
  return true;
}

export function chooseComparison(views: RememberedViews, isOn: boolean): void {
  views.dirCompare = isOn;
  writeStored(COMPARISON_KEY, isOn ? "1" : "0");
}
