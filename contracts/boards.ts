import type { ShipmentObservation } from "./director";

/** What the shell touches of the boards' state. */

type Records = Record<string, unknown>[];

/** What is chosen on a board, as far as others ask for it. */
export interface BoardSelection {
  /** The Monday of the shift board's week. */
  shiftWeekStart?: string;
  /** The first five of the leaderboard as it was last read, for the team's rail. The takings are written out. */
  leaderboardTop?: { name: string; takings: string }[];
  approvalsView?: string;
}

/** The boards' last reads. */
export interface BoardReads {
  /** By city: the read that brought the director its marks. A mark that is written takes it away. */
  _dirReceiptsMonth?: Record<string, ShipmentObservation>;
  /** The city list of the settings, with each city's shares. */
  adminCities?: Records;
}

/** The views that the device remembers. Without a stored one, a board shows its first. */
export interface RememberedViews {
  teamViewMode?: string;
  teamSort?: string;
  _dirbDrillMetric?: string;
  dirCompare?: boolean;
}

declare module "./state" {
  interface AppState extends BoardSelection, BoardReads, RememberedViews {}
}
