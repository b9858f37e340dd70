/*
 * Types what the directory needs from its host, and lists the required member names for use at run
 * time, when the interface no longer exists.
 */
import type { Bridge } from "../../contracts/bridge";
import type { EmployeeRosterEntry } from "../../contracts/directory";
import type { AppState } from "../../contracts/state";

export interface DirectoryBridge extends Bridge<"currentCity" | "readJsonSafe" | "renderCameraOptions"> {
  readonly state: AppState;
  readonly elements: PageElements;
  readonly storage: Pick<Storage, "getItem" | "setItem">;
  getDefaultCameras(): readonly string[];
  getCameraStorageKey(): string;
  request(url: string, init: RequestInit): Promise<Response>;
  /** False forbids reading the roster. */
  employeeRosterAllowed?(): boolean;
  onEmployeeRosterInvalidated?(): void;
  onEmployeeDirectoryLoaded?(loaded: { city: string; employees: EmployeeRosterEntry[] }): void;
}

/**
 * Kept by hand: the compiler does not compare it with the interface. The members marked optional
 * above are left out.
 */
export const REQUIRED_MEMBERS = Object.freeze([
  "currentCity",
  "elements",
  "escapeHtml",
  "getCameraStorageKey",
  "getDefaultCameras",
  "readJsonSafe",
  "renderCameraOptions",
  "request",
  "state",
  "storage",
]);
