import type { AutumnStatusRecord } from "./portal-profile";

export type EmployeeStatus = "active" | "intern" | "candidate" | "paused" | "fired";

/** What the employee dialog edits. Dates are "YYYY-MM-DD" or empty. */
export interface EmployeeFields {
  city: string;
  full_name: string;
  /** Empty for no level. */
  level_code: string;
  status: string;
  phone: string;
  telegram: string;
  /** Stored as a number; a write may also name a profile's link. */
  vk_user_id: number | string | null;
  hired_at: string;
  birth_date: string;
  doc_expiry: string;
}

/** The body of POST `/api/employees`. Another `city` than the card's is a move. */
export interface EmployeeRecord extends EmployeeFields {
  /** Absent for a new employee. */
  id?: string;
  interviewId?: string;
}

/** A card as a waiting edit has seen it: the form's fields, never the photo or figures. */
export interface EmployeeBaseline {
  employeeContract: number;
  rows: EmployeeFields & { id: string };
}

/** Whether somebody can sign in. `by` names who could give them a login, while they have none. */
export interface SignIn {
  state: "none" | "open" | "closed";
  by: string[];
}

/** An entry of GET `/api/employees`. The directory's projection lacks only the optional members. */
export interface RosterEmployee extends EmployeeFields {
  id: string;
  camera: string;
  /** While the card has no level, or that of a first day: when they first went out. Empty for who never has. */
  first_shift_date?: string;
  has_avatar: boolean;
  avatar_version: number;
  sign_in?: SignIn;
  _offlineCurrent: unknown;
  /** This month's, over closed days' shifts that have both times. */
  rub_per_hour?: number | null;
  equipment?: { kind: string; name: string; serial: string }[];
  academy?: { lessonsRead: number; lessonsTotal: number; modulesDone: number; streak: number };
}

/** What the dialog opens with: a roster entry, or what is known of somebody who is about to be hired. */
export type EmployeePrefill = Partial<RosterEmployee> & { cityCode?: string; _hiringInterviewId?: string | number };

export interface SeasonalAnswer extends AutumnStatusRecord {
  employeeId: string;
  /** Revisions of different seasons are never compared. */
  seasonKey: string;
  statusLabel: string;
}

/** A row of GET `/api/analytics/leaderboard`: closed days only. */
export interface StaffFigures {
  employee_id: string;
  employee: string;
  /** Shifts, not dates. */
  exits: number;
  revenue: number;
  avgPerExit: number;
  hours: number;
  /** Null while no shift has both its times. */
  rubPerHour: number | null;
  /** The places by takings and by takings per shift; null without a shift. */
  rank: number | null;
  effRank: number | null;
}

declare global {
  interface Globals {
    /** From any screen. Without an `id` the card is a new one; with `_hiringInterviewId` it hires from that interview. */
    openEmployeeDialog(employee?: EmployeePrefill): void | Promise<void>;
    /** The card behind a row of the open workday. */
    openEmpCardForRow(rowId: string): Promise<void>;
    /** For a notification or a history entry, which knows only the name and perhaps the city. */
    openEmpCardByName(name: string, city?: string): Promise<void>;
    /** Reads the roster anew if the team's screen is open. */
    loadTeam(): unknown;
  }
}
