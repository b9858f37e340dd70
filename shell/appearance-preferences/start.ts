/*
 * Connects the appearance preferences to the shell's state, elements and calls, then exposes their
 * functions as globals.
 */
import { forward } from "../../lib/bridge";
import { expose, globals } from "../../lib/globals";
import { appearancePreferences } from "./index";

export function startAppearance(): void {
  appearancePreferences.bind({
    ...forward("getState", "getElements", "showToast", "restartTour", "toggleHelpMode"),
    // Looked up at each call, so the table may be put on `globals` later.
    getRoutes: () => globals.ROUTES,
  });
  const { loadPrefs, setupPreferences, applyDensityPref, applyThemePref, applyLessMotionPref } = appearancePreferences;
  const { bindLookPane, bindPreferenceControls } = appearancePreferences;
  expose({ loadPrefs, setupPreferences, applyDensityPref, applyThemePref, applyLessMotionPref });
  expose({ bindLookPane, bindPreferenceControls });
}
