import type { TeamAccessIntent } from "../team-access";
import type { StillCurrent } from "./shell";

export interface GrantsRead {
  /** No skeleton and no error: what is shown stays. */
  quiet?: boolean;
  canContinue?: StillCurrent;
}

declare global {
  interface Globals {
    /** Opens the settings on a tab. */
    switchSettingsTab(name?: string): void;
    openSecurityDialog(tab?: "sessions" | "logins" | "passkeys"): void;
    renderProfileCities(): void;
    /** Reads the accounts of «Команда и доступы». */
    loadUserGrants(context?: GrantsRead): Promise<boolean> | undefined;
    /** Switches to the city and shows its people's access; false when any step was refused. */
    openTeamAccessCity(code: string, intent?: TeamAccessIntent): Promise<boolean | undefined>;
  }
}
