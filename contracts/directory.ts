import type { Reply } from "./reply";

/** An employee of GET `/api/employees`, as far as suggestions, identity and photos need one. */
export interface EmployeeRosterEntry {
  id: string;
  full_name: string;
  phone: string;
  /** With or without the at sign. */
  telegram: string;
  /** "fired" keeps a person out of suggestions and identity matches. */
  status: string;
  level_code: string;
  avatar_version: number;
  /** The full projection's other fields, as they came. */
  [field: string]: unknown;
}

/** Captured before work that depends on the roster, asked before its result is shown. */
export interface RosterContext {
  city: string;
  generation: number;
  allowed: boolean;
  isCurrent(): boolean;
}

export interface RosterReadOptions {
  directoryOnly?: boolean;
  canContinue?(): boolean;
}

export interface RosterReadResult {
  data: Reply | null;
  /** While false, the data must not be shown. */
  isCurrent(): boolean;
}

/** `true` reads the roster and the points again; otherwise only what is missing or stale is read. */
export type DirectoryRequest = boolean | { points?: boolean; canContinue?(): boolean };

declare module "./state" {
  interface AppState {
    /** The current city's roster, in the server's order. */
    empDir: EmployeeRosterEntry[];
    /** The city that `empDir` is of; empty marks it stale. */
    empDirCity: string;
    pointDir: string[];
    pointDirCity: string;
  }
}
