import type { AppearancePrefs } from "../appearance";

declare global {
  interface Globals {
    loadPrefs(): AppearancePrefs;
    applyDensityPref(): void;
    applyThemePref(): void;
    applyLessMotionPref(): void;
    setupPreferences(): void;
    bindLookPane(): void;
    bindPreferenceControls(): void;
  }
}
