/** A check (receipt) of the day. Amounts are whole units of the city's currency. */
export interface CheckItem {
  id: string;
  amount: number;
  /** Empty for a check that is known by name only. */
  employeeId: string;
  employeeName: string;
  /** The shift whose takings the check raised; empty when the server does not say. */
  shiftId: string;
  /** City time, beginning "H:MM" or "HH:MM". Before 08:00 it lies on the calendar day after the business date. */
  time: string;
  source: string;
  sourceLabel: string;
  /** A deleted check stays in the list and counts in no total. */
  voided: boolean;
  deletedBy: string;
  deletionReason: string;
  /** The shift that it belonged to is gone, so its money is in no takings. */
  isOrphan?: true;
}

/** The active checks of one photographer. */
export interface PhotographerChecksTotal {
  /** As written on the checks. */
  name: string;
  employeeId: string;
  /** Lower case, without the at sign. */
  tgNick: string;
  /** As written on the employee's card. */
  cardName: string;
  count: number;
  amount: number;
  /** "HH:MM" of the latest active check; the checks board fills it in. */
  lastAt?: string | null;
}

/** A line of the day's monitoring feed. */
export interface DayChecksEvent {
  /** "check_edited", "check_deleted", "shift_deleted" or "day_reopened"; other kinds are not shown. */
  kind: string;
  actor: string;
  employee: string;
  amount: number;
  /** The amount before the edit or deletion. */
  prev: number;
  time: string;
}

/** What the screen keeps of the day's checks. The counts are absent after a reset. */
export interface DayChecksData {
  /** Newest first, voided ones included. */
  items: CheckItem[];
  events: DayChecksEvent[];
  total: number;
  count?: number;
  voidedCount?: number;
}

/** The reply of GET `/api/checks`, once admitted. */
export interface DayChecksSnapshot extends Required<DayChecksData> {
  byPhotographer: PhotographerChecksTotal[];
}

/** The checks that belong to one shift row. */
export interface RowChecksInfo {
  amount: number;
  count: number;
  lastAt: string | null;
}

export interface CheckSourceMeta {
  code: string;
  label: string;
  title: string;
  icon: string;
}

/** Where the read of the day's checks stands; every read puts a new record into the state. */
export interface DayChecksReadStatus {
  status: "pending" | "ready" | "error";
  /** `data` was admitted earlier for the same city, date and person, and may stay on screen. */
  preview: boolean;
  /** A live refresh of a confirmed display: no loading label. */
  quietRefresh?: boolean;
  /** The status is "error", but nothing failed: the read gave way, mostly to a save of the operator's own. */
  overtaken?: boolean;
  /** The very object in `state._dayChecksData`, or nothing. */
  data?: DayChecksData | null;
  /** Set when the reply was a copy saved on the device. */
  offlineSavedAt?: number | null;
  /** When the request left, by `performance.now()`. */
  leftAt?: number;
  /** The record is the live, current display. */
  current(): boolean;
  previewCurrent(): boolean;
  /** The snapshot outlives a repaint of the route, as long as nothing was written since. */
  snapshotOwnerCurrent?(): boolean;
}

/** Names are keys in trimmed lower case. The checks board writes all indexes at once; a reset empties them. */
declare module "./state" {
  interface AppState {
    _workdayChecksReadStatus?: DayChecksReadStatus | null;
    /** The signature of the last online snapshot that was painted. */
    _checksSig?: string;
    _dayChecksData?: DayChecksData;
    _dayChecksFuzzy?: PhotographerChecksTotal[];
    _dayChecksByEmpId?: Map<string, RowChecksInfo>;
    _dayChecksByName?: Map<string, RowChecksInfo>;
    _dayChecksItemsByEmpId?: Map<string, CheckItem[]>;
    _dayChecksItemsByName?: Map<string, CheckItem[]>;
  }
}
