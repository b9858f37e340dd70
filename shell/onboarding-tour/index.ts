// The tour and the help mode follow the first frame.
import { expose } from "../../lib/globals";
import { later } from "../../lib/net/later";

const tour = () => import("./tour");
const helpMode = () => import("./help-mode");

export const restartTour = later(tour, "restartTour");
export const maybeStartTour = later(tour, "maybeStartTour");
export const toggleHelpMode = later(helpMode, "toggleHelpMode");
export const bindHelpMode = later(helpMode, "bindHelpMode");

expose({ startTour: later(tour, "startTour") });
