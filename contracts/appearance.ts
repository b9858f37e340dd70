/**
 * The record under "tk:prefs". It comes from the device or from the account's copy, so every reader checks the
 * field it needs, and every writer leaves the other fields as they are.
 */
export interface AppearancePrefs {
  theme?: unknown;
  monoTheme?: unknown;
  density?: unknown;
  fontScale?: unknown;
  contrast?: unknown;
  navDensity?: unknown;
  lessMotion?: unknown;
  /** Only false turns the grouping off. */
  workdayGroupedExits?: unknown;
  startRoute?: unknown;
  defaultCity?: unknown;
  language?: unknown;
  mobileNavModeByRole?: unknown;
  mobileNavPins?: unknown;
  [field: string]: unknown;
}
