import type { StillCurrent } from "./globals/shell";
import type { ChecksInQuestion } from "./workday-api";

/** The city's code, "|" and the business date: the day that a row, a draft or a read belongs to. */
export type WorkdayScope = string;

/** An id given by the server; it goes back exactly as it came. */
export type ServerId = string | number;

/** Opaque: compared and sent back unchanged. The empty text means none. */
export type ShiftRevision = string | number;

export interface RoutePoint {
  location_name: string;
  /** "HH:MM". */
  starts_at: string;
}

/** What the operator enters for one shift. Money stays text as typed; times are "HH:MM" in the city's zone. */
export interface ShiftContent {
  employee: string;
  /** Empty while the name is not bound to the directory. */
  employee_id: string;
  camera: string;
  category: string;
  location: string;
  trainee: string;
  trainee_employee_id: string;
  referral_enabled: boolean;
  referrer_employee_id: string;
  referrer_name: string;
  startedAt: string;
  /** The level's letter. */
  status: string;
  phone: string;
  telegram: string;
  endedAt: string;
  /** The takings. */
  revenue: string;
  bonus: string;
  plan: string;
  /** At most two, after the shift's own point. */
  routePoints: RoutePoint[];
}

/** Which amounts the operator has typed. */
export interface MoneyClaims {
  revenue?: boolean;
  bonus?: boolean;
}

/** What the editor notes about the edits of a row. */
export interface RowEditMarks {
  /** The name that is being typed, present until its field is left; no save starts meanwhile. */
  _identityEditPending?: string;
  /** The other shifts on screen when the card was added, or renamed: its person may have one there and mean a second. */
  _beside?: string[];
  /**
   * The card when somebody began to type another name: whose shift it was, and what had been typed for them. Present until
   * `settlePerson` has ended the change.
   */
  _personBefore?: ShiftContent & Pick<RowEditMarks, "_dirtyMoney" | "_levelTouched">;
  /** What stands in the name's field although it names nobody: the shift stays whose it was. */
  _unknownName?: string;
  /** A trainee's name is being typed; it is saved when the field is left. A merge keeps the row's trainee. */
  _traineeEditPending?: boolean;
  /** The referral box is ticked and nobody is chosen yet. */
  _referralSelectionPending?: boolean;
  /** A saved row sends only the amounts marked here, so that it never undoes a check that arrived meanwhile. */
  _dirtyMoney?: MoneyClaims;
  _levelTouched?: boolean;
  _routeDraftDirty?: boolean;
}

/** A write that went out and whose answer never came: the server may or may not hold it. */
export interface UnansweredSave {
  content: ShiftContent;
  claims: MoneyClaims;
}

/** How far a row is on its way to the server. */
export interface RowSaveMarks {
  /** The server has not confirmed this content. */
  _unsynced?: boolean;
  /** A save is due, running or waiting for a connection. */
  _pendingSave?: boolean;
  /** For the row's card: why the last save failed, was queued or was put off. */
  _saveError?: string;
  _retryableSaveError?: boolean;
  _resaveRequested?: boolean;
  _savedAt?: number;
  /** A colleague changed the shift first. Test it with `hasConflict`: 0 is a revision too. */
  _conflictRevision?: ShiftRevision;
  /** The server's version, where it differs from what is typed here. */
  _serverConflict?: WorkdayRow;
  _unansweredSaves?: UnansweredSave[];
  /** Taken over from a draft of an older version: never sent until somebody edits it. */
  _legacyRecovery?: boolean;
  /** The person has taken its command out of the outbox, and typed nothing since: it makes no shift anew that is gone. */
  _isTakenBack?: boolean;
  _offlinePendingClientKey?: string;
  _offlineSentFingerprint?: string;
}

/** One shift of the open day. Timers and replies hold on to the record itself: change it in place. */
export interface WorkdayRow extends ShiftContent, RowEditMarks, RowSaveMarks {
  /** The client key: it names the row for its whole life, on the server too. */
  id: string;
  _workdayScope: WorkdayScope;
  /** Null until the server has acknowledged the row. */
  savedId: ServerId | null;
  _revision?: ShiftRevision;
  /** The takings that the server holds; going below them needs a reason. */
  _serverRevenue?: number;
  /** False only for a restored row that never carried `trainee_employee_id`. */
  _traineeLinkKnown: boolean;
  referral_bonus_minor: number;
  _checkCount: number;
  _checkTotal: number;
  _lastCheckTime: string;
  _takingsTypedAt?: string;
  _checksInQuestion?: ChecksInQuestion;
  /** The fields in which the server holds what a first check has filled in by itself. */
  _filledByCheck?: string[];
  /** Of a second first day, the date of the first. */
  _firstShiftDate?: string;
  duel_stake_amount?: number;
  duel_stake_minor?: number;
  duel_stake_percent?: number | string;
}

/** The server's figures of the day, in whole units of the city's currency. */
export interface DayFinance {
  net: number;
  date?: string;
  photoSalary?: number;
  traineeSalary?: number;
  referralBonus?: number;
  adminShare?: number;
  regionalShare?: number;
  regionalDirectorShare?: number;
  /** Fractions of `net`. */
  adminPct?: number;
  regionalPct?: number;
  regionalDirectorPct?: number;
  regionalDirectorEnabled?: boolean;
  expense?: number;
  adExpense?: number;
  penalty?: number;
  transfer?: number;
  [figure: string]: unknown;
}

/** Captured before a request and asked after every wait. Equal keys mean that two requests may share a read. */
export interface ReadContext {
  key: string;
  current: StillCurrent;
}

/** One confirmed read of the day, as far as the screen needs to know it. */
export interface WorkdayReadStatus {
  scope: WorkdayScope;
  generation: number;
  status: "pending" | "ready" | "error";
  /** Rows are on screen while the read runs. */
  preview: boolean;
  current: StillCurrent;
  /** Nothing was written, and nothing waits to be, since the read began. */
  snapshotOwnerCurrent: StillCurrent;
  finance?: DayFinance;
  /** The rows, plan and add-ons on screen are still those that `finance` was counted from. */
  financeInputsCurrent?: StillCurrent;
  /** `finance` may be shown as confirmed. */
  financeCurrent?: StillCurrent;
  confirmedAt?: number;
  /** When the request for what is on screen left, by `performance.now()`. */
  leftAt?: number;
  /** The answer was a copy saved on the device at this time. */
  offlineSavedAt?: number;
}

/** The right to queue this day's writes on the device, with the baseline that the server will compare. */
export interface DayOfflineContext {
  capability: Record<string, unknown>;
  current: unknown;
  dayId: ServerId;
}

export interface WorkdayState {
  rows: WorkdayRow[];
  /** The city's plan of the day, as typed. */
  plan: string;
  deletedShifts: Record<string, unknown>[];
  /** The duels of the open day and city as they came: the banner reads them. */
  workdayDuels: Record<string, unknown>[];
  workdayCityDuels: Record<string, unknown>[];

  /** That hang on the shifts of a closed day. */
  approvedBonuses: Record<string, unknown>[];

  dayId: ServerId | null;
  /** The scope that `dayId` belongs to. */
  _workdayDayScope: WorkdayScope;
  dayRevision?: number;
  dayStatus: "open" | "closed";
  /** The server holds the day as closed: no write starts. */
  dayClosedPersisted: boolean;
  /** The structured day plan owns the plan's amount. */
  planManaged?: boolean;
  dayFinance: DayFinance | null;

  _workdayReadStatus?: WorkdayReadStatus;
  /** "pending" from an acknowledged save until the finance is read again. */
  _workdayFinanceState: "" | "pending" | "error";
  /** A merge changed the rows while a card had the focus; the full repaint waits for it to leave. */
  _workdayStructureRefreshPending: boolean;
  _dayOfflineContext?: DayOfflineContext;
}

declare module "./state" {
  interface AppState extends WorkdayState {}
}
