import type { AppearancePrefs } from "../appearance";

declare global {
  interface Globals {
    loadPrefs(): AppearancePrefs;
    applyDensityPref(): void;
    applyThemePref(): void;
    applyLessMotionPref(): void;
    toggleTheme(): void;
    onPrefChange(patch: AppearancePrefs): void;
    setupPreferences(): void;
    bindLookPane(): void;
    bindPreferenceControls(): void;
    APPEARANCE_PREFERENCES_READY: Promise<object | undefined>;
  }
}
