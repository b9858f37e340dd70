/*
 * Exposes the entry points of the tour and the help mode by name, with `./index` behind a dynamic
 * import.
 */
import { expose } from "../../lib/globals";
import { later } from "../../lib/net/later";

const tour = () => import("./index");

expose({
  toggleHelpMode: later(tour, "toggleHelpMode"),
  bindHelpMode: later(tour, "bindHelpMode"),
  startTour: later(tour, "startTour"),
  restartTour: later(tour, "restartTour"),
  maybeStartTour: later(tour, "maybeStartTour"),
});
