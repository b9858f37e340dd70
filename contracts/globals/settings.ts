import type { TeamAccessIntent } from "../team-access";
import type { StillCurrent } from "./shell";

export interface GrantsRead {
  /** No skeleton and no error: what is shown stays. */
  quiet?: boolean;
  canContinue?: StillCurrent;
}

declare global {
  interface Globals {
    /** Wires the tabs once and restores the active one. */
    setupSettingsTabs(): void;
    /** Shows the tab of team and access to those who administer it. */
    setupUsersAdmin(): void;
    /** True when the server's list of accounts is on screen. */
    loadUserGrants(read?: GrantsRead): Promise<boolean | undefined>;
    /** Switches to the city and shows its people's access; false when any step was refused. */
    openTeamAccessCity(code: string, intent?: TeamAccessIntent): Promise<boolean>;
  }
}
