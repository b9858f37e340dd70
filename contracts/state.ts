import type { CityRecord } from "./city";
import type { SignedInProfile } from "./profile";

/** What the device keeps of a signed-in start-up in order to open without a network. */
export interface SavedStartup {
  profile: SignedInProfile;
  cities: CityRecord[];
  city?: string;
  portalMode: boolean;
  savedAt: number;
}

export type SettledRequest = { response: Response; error?: undefined } | { response?: undefined; error: unknown };

/** The city list read that the profile load begins and `ensureCities` uses up. */
export interface StartupCitiesRead {
  controller: AbortController;
  promise: Promise<SettledRequest>;
  valid(): boolean;
  ownsProfile(): boolean;
}

/**
 * The controller's one state record; modules read and write it in place. A screen adds its own fields from its
 * own contract file with `declare module "./state"`, and their starting values in `shell/state.ts`.
 */
export interface AppState {
  /** Null until the profile load; afterwards the same object while the same person has the same rights. */
  profile: SignedInProfile | null;
  portalMode: boolean;
  /** The employee whose cabinet a manager previews. */
  portalAs: string;
  portalTab: string;
  /** The sign-in was lost or changed: every read and timer stops for good. */
  bootHalted: boolean;
  offlineStartup: SavedStartup | null;
  authenticatedProfileAt: number;
  _startupCitiesRead: StartupCitiesRead | null;

  cities: CityRecord[];
  /** The current city's code. */
  summaryCity: string;
  route: string;
  /** The workday shows a period instead of one day. */
  rangeMode: boolean;
  /** The business date, "YYYY-MM-DD". */
  date: string;

  payrollMonth: string;
  /** Null for the current month. */
  analysisMonth: string | null;
}
