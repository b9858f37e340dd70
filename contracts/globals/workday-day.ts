export {};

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
    /**
     * The one way to change the date. A screen that shows it settles its pending writes first and then loads the
     * new day; elsewhere the date has changed when the call returns. False: refused (the person was told why), no
     * real date, or overtaken by a newer choice.
     */
    openBusinessDate(date: string): Promise<boolean>;
    /** The day that runs, while the one on display has ended under somebody who has not chosen it. Empty otherwise. */
    turnedTo(): string;
    /** Somebody has been at this page since that moment, without a break of hours. A new day does not come under their hands. */
    isAtWorkSince(moment: number): boolean;

    // Salary previews; the server counts what is paid
    /** Never rejects; an answer for a city that is no longer the current one is dropped. */
    hydrateSalaryRates(): Promise<void>;
    calculateSalary(level: string, takings: number): number;

    openPhotographerDialog(): void;
    celebrateWorkdayGame(game: unknown, identity: string): void;

    // Presence
    presenceTouch(): void;
    renderWorkdayEditingLocks(): void;
  }
}
