import type { DirectoryRequest, EmployeeRosterEntry } from "../directory";

declare global {
  interface Globals {
    // The current city's employees, points and cameras
    /** Answers whether the directory may be used only when it was given a `canContinue`. Never rejects. */
    ensureDirectory(request?: DirectoryRequest): Promise<boolean | undefined>;
    /** Disowns what is being read. Cleared, nobody is found until the next roster has come. */
    invalidateEmployeeRoster(options?: { clear?: boolean }): void;
    findEmployeeById(id: string | number | null | undefined): EmployeeRosterEntry | null;
    findEmployeeByName(name: string | null | undefined): EmployeeRosterEntry | null;
    /** The one working employee with this name, Telegram handle or phone; null for none and for several. */
    findEmployeeByIdentity(text: string | null | undefined): EmployeeRosterEntry | null;
    renderCameraOptions(): void;
    rememberCamera(value: unknown): void;
  }
}
