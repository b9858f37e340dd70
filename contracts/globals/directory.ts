import type { DirectoryRequest, EmployeeRosterEntry } from "../directory";
import type { Html } from "../html";

declare global {
  interface Globals {
    // The current city's employees, points and cameras
    /** Answers whether the directory may be used only when it was given a `canContinue`. Never rejects. */
    ensureDirectory(request?: DirectoryRequest): Promise<boolean | undefined>;
    findEmployeeById(id: string | number | null | undefined): EmployeeRosterEntry | null;
    findEmployeeByName(name: string | null | undefined): EmployeeRosterEntry | null;
    /** The one working employee with this name, Telegram handle or phone; null for none and for several. */
    findEmployeeByIdentity(text: string | null | undefined): EmployeeRosterEntry | null;
    renderCameraOptions(): void;
    normalizeCamera(value: unknown): string;
    rememberCamera(value: unknown): void;
    mobileCameraField(value: string): Html;
    /** The type "time24" gives a text field for "HH:MM"; `list` is the id of a suggestion list. */
    mobileTextField(
      label: string,
      field: string,
      value: string,
      placeholder?: string,
      wide?: boolean,
      type?: string,
      inputMode?: string,
      list?: string,
      extraClass?: string,
    ): Html;
    mobileSelectField(
      label: string,
      field: string,
      value: string,
      options: readonly string[],
      labelOf?: (option: string) => string,
    ): Html;
  }
}
