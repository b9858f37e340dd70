// What the page and its services keep of the business day, whether or not the workday is loaded.
import type { DayMetrics, ReferredShift, SalaryRates } from "../salary";
import type { WorkdaySaveStatus } from "../workday-view";

declare module "../state" {
  interface AppState {
    /** The period that range mode shows; it outlives the mode. */
    rangeFrom: string;
    rangeTo: string;
    /** The last close after which the next day's plan was offered. */
    _nextPlanPromptKey?: string;
  }
}

declare global {
  interface Globals {
    // The business date
    setInitialDate(): void;
    syncBusinessDateToCityTz(): void;
    /** For the clock to call: a date that nobody has chosen goes on with the day. */
    followRunningDay(): Promise<void>;
    /**
     * The one way to change the date. A screen that shows it settles its pending writes first and then loads the
     * new day; elsewhere the date has changed when the call returns. False: refused (the person was told why), no
     * real date, or overtaken by a newer choice.
     */
    openBusinessDate(date: string): Promise<boolean>;
    setWorkdaySaveState(status: WorkdaySaveStatus): void;

    // Salary previews; the server counts what is paid
    SALARY_RATES_FALLBACK: SalaryRates;
    /** Takes a reply in whole percents. One without `tiers` changes nothing. */
    applySalaryRates(reply: unknown): void;
    /** Never rejects; an answer for a city that is no longer the current one is dropped. */
    hydrateSalaryRates(): Promise<void>;
    calculateSalary(level: string, takings: number): number;
    calculateTraineeSalary(row: { status: string }, takings: number): number;
    calculateReferralBonus(row: ReferredShift, takings: number): number;
    calculateHours(row: { startedAt?: string | null; endedAt?: string | null }): number;
    calculateDayMetrics(): DayMetrics;

    openPhotographerDialog(): void;
    celebrateWorkdayGame(game: unknown, identity: string): void;

    // Presence
    presenceTouch(): void;
    renderWorkdayEditingLocks(): void;

    /** The offline shell's start. */
    pwaInit(): void;
  }
}
