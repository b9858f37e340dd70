import { forward } from "../../../lib/bridge";
import { expose, globals } from "../../../lib/globals";
import { readPrefs, writePrefs } from "../../../lib/prefs";
import { exposeFacades, linkModule } from "../link";

export function startAppearance(): void {
  const appearance = linkModule({
    name: "TarkelAppearancePreferences",
    file: "appearance-preferences",
    bridge: {
      ...forward("getState", "getElements", "escapeHtml", "showToast", "tourStorageKey", "startTour", "toggleHelpMode"),
      getRoutes: () => globals.ROUTES,
    },
  });
  exposeFacades(
    "appearance-preferences",
    appearance.effects(
      "toggleTheme",
      "setupPreferences",
      "onPrefChange",
      "applyLessMotionPref",
      "bindLookPane",
      "bindPreferenceControls",
    ),
  );
  // The start route and the default city are read before anything may wait.
  expose(
    appearance.answers({
      loadPrefs: readPrefs,
      savePrefs: writePrefs,
      applyDensityPref: () => document.documentElement.setAttribute("data-density", "comfortable"),
      applyThemePref: () => document.documentElement.setAttribute("data-theme", "dark"),
    }),
  );
}
