import type { DeliveryIncident } from "../check-delivery";
import type { ServerId, WorkdayScope } from "../workday";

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
  interface Globals {
    // These load the workday.
    loadWorkdayScreenModule(): Promise<unknown>;
    /** Opens the review of a bot check or, for a notice without an event, the workday on which it happened. */
    openCheckDeliveryIncident(incident: DeliveryIncident): Promise<boolean | undefined>;
    resolveConflicts(): Promise<boolean | undefined>;

    // These concern only a workday that has been opened. Until then they answer nothing, and the first two yes.
    /** True when every row and the plan are on the server, within 20 s. Never rejects. For whoever leaves the day. */
    flushWorkdayPending(): Promise<boolean>;
    /** `flushWorkdayPending`, which leaves the caret to whoever is typing. */
    sendWorkdayPending(): Promise<boolean>;
    hasPendingWorkdayWrites(): boolean | undefined;
    /** Why the day is not saved yet, for the person; empty when it is. */
    pendingSaveError(): string | undefined;
    hasStoredDraft(scope?: WorkdayScope): boolean | undefined;
    /** True once the server's state of the current city and date is on screen. */
    loadWorkDay(): Promise<boolean> | undefined;
    refreshDayStatus(force?: boolean): Promise<boolean> | undefined;
    /** Reads the day and lays it under the local edits. A forced merge never answers with an older read. */
    mergeServerShifts(force?: boolean): Promise<boolean> | undefined;
    /** Draws the figures again, when something that they are counted from has changed. */
    repaintWorkday(): void;
    /** The roster has come, and with it the photos of the cards' people. */
    hydrateEmployeeAvatars(): void;
  }
}
