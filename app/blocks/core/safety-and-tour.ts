/*
 * Binds the safety dialogs to a `showToast` forwarder and publishes them together with the hints.
 * The tour operations go through `later` with a dynamic import, so the tour's code need not arrive
 * with this block.
 */
import { forward } from "../../../lib/bridge";
import { expose } from "../../../lib/globals";
import { later } from "../../../lib/net/later";
import { safetyDialogs } from "../../../modules/kit/safety-dialogs";
import { uiHints } from "../../../modules/kit/ui-hints";

const tour = () => import("../../../modules/shell/onboarding-tour");

export function startSafetyAndTour(): void {
  expose({ ...safetyDialogs.bind(forward("showToast")), ...uiHints });
  expose({
    toggleHelpMode: later(tour, "toggleHelpMode"),
    bindHelpMode: later(tour, "bindHelpMode"),
    startTour: later(tour, "startTour"),
    restartTour: later(tour, "restartTour"),
    maybeStartTour: later(tour, "maybeStartTour"),
  });
}
