/** The shift card and the field that somebody is typing in. A hint only: nothing is locked. */
export interface EditingMark {
  slotId: string;
  field: string;
}

/** A colleague who is working in the system right now. Absent texts are empty. */
export interface PresenceEntry {
  uid: string;
  /** May be a handle with its at sign. */
  name: string;
  /** A "data:image/" address, once the picture has been asked for. */
  avatar: string;
  /** The version of the picture. */
  av: string;
  route: string;
  routeLabel: string;
  city: string;
  /** The business date that the colleague has open; empty off the workday. */
  day: string;
  editing: EditingMark | null;
  roleLabel: string;
  workStatusLabel: string;
  /** Seconds since the last heartbeat. */
  lastSeen: number;
}

declare module "./state" {
  interface AppState {
    presenceActive: PresenceEntry[];
    presenceEditing: EditingMark | null;
    /** The last change that has reached the screen; 0 before the first read. */
    presenceChangesSeenId: number;
    /** A colleague changed the day, and no merge has brought that to the screen yet. */
    workdayStale: boolean;
  }
}
