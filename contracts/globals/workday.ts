import type { ServerId, WorkdayRow, WorkdayScope, WorkdayWrite } from "../workday";
import type { StillCurrent } from "./shell";

export interface ChecksReadOptions {
  /** Brings in the shift of a check without a row, and repaints only what changed. */
  live?: boolean;
  signal?: AbortSignal;
  canContinue?: StillCurrent;
}

export interface OptionalReadOptions {
  force?: boolean;
  canContinue?: StillCurrent;
}

/** "HH:MM" of each photographer's latest check; names are trimmed and in lower case. */
export interface CheckTimeIndex {
  byEmployeeId: Map<string, string>;
  byName: Map<string, string>;
}

export interface TimedCheck {
  time?: string | null;
  employeeId?: ServerId | null;
  employeeName?: string | null;
}

declare global {
  // The promises resolve with nothing when the workday screen never loaded: only `true` means yes.
  interface Globals {
    /** True once the server's state of the current city and date is on screen. */
    loadWorkDay(): Promise<boolean | undefined>;
    refreshDayStatus(force?: boolean): Promise<boolean | undefined>;
    /** Reads the day and lays it under the local edits. A forced merge never answers with an older read. */
    mergeServerShifts(force?: boolean): Promise<boolean | undefined>;
    /** After a confirmed write of the open day: reads asked for before it are dropped, and the day is read again. */
    noteWorkdayWrite(): void;
    /** True when every row and the plan are on the server, within 20 s. Never rejects. */
    flushWorkdayPending(): Promise<boolean | undefined>;
    resolveConflicts(): Promise<boolean | undefined>;
    /** Empty when the city or date moved meanwhile. */
    ensureBusinessDayId(scope?: WorkdayScope, isCurrent?: StillCurrent): Promise<ServerId | undefined>;
    deleteRow(rowId: string): Promise<boolean | undefined>;
    loadCityChecks(options?: boolean | ChecksReadOptions): Promise<boolean | undefined>;
    loadCheckDeliveryInbox(force?: boolean): Promise<unknown>;
    loadDuelsWorkspace(options?: OptionalReadOptions): Promise<boolean | undefined>;

    hasPendingWorkdayWrites(): boolean;
    /** Why the day is not saved yet, for the person; empty when it is. */
    pendingSaveError(): string;
    canWriteWorkday(operation?: WorkdayWrite): boolean;
    newRow(): WorkdayRow;
    rowIsEmpty(row: WorkdayRow | null | undefined): boolean;
    latestCheckTimeIndex(items: readonly TimedCheck[]): CheckTimeIndex;
    /** Marks the row as edited and saves it 800 ms later. Throws when the person may not write. */
    scheduleRowSave(row: WorkdayRow): boolean;
    /** Call it after setting `state.plan`. Throws when the person may not write. */
    schedulePlanSave(): boolean;
    /** After a wake: sends what is still unsent, and nothing that nobody edited. */
    resumeWorkdayWrites(): void;
    loadDraft(scope?: WorkdayScope): void;
    hasStoredDraft(scope?: WorkdayScope): boolean;
    persistDraft(scope?: WorkdayScope): void;
    saveDraft(): void;
    renderBeta(): void;

    addRow(): void;
    renderCameraOptions(): void;
    /** The editor's handlers, for the listeners of the card list. */
    handleTableInput(event: Event): Promise<void>;
    handleRouteAction(event: Event): boolean;
    handleCameraCommit(event: Event): void;
    /** Puts takings into a row as if the operator had typed them. */
    setRowTakings(rowId: string, amount: number): boolean;

    loadWorkdayScreenModule(): Promise<unknown>;
  }
}
