// The profile tab of the photographer's cabinet.
import type { OwnContacts } from "./own-offline";

export interface OwnEmployee extends OwnContacts {
  id: string;
  city: string;
  level_code: string;
  has_avatar: boolean;
  avatar_version: number;
}

/** The account that opens the cabinet. */
export interface CabinetAccount {
  username: string;
  has_password: boolean;
  telegram_verified: boolean;
}

/** What a photographer plans for the autumn. */
export interface AutumnStatusRecord {
  status: "stay" | "leaving" | "undecided";
  desiredShiftsPerWeek: number;
  lastWorkday: string | null;
  /** "mon" to "sun". */
  availableDays: string[];
  availableFrom: string | null;
  availableTo: string | null;
  canHelpOtherCity: boolean;
  /** 0 until it is first saved. */
  revision: number;
}

/** A row of both lists, the sessions and the sign-ins. */
export interface OwnSession {
  session_id: string;
  current: boolean;
  revoked: boolean;
  /** Empty for one that never expires. */
  expires_at: string;
  user_agent: string;
  created_at: string;
  ip: string;
}
