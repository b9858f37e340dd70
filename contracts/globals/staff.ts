export interface PhoneCheck {
  ok: boolean;
  /** Trimmed, otherwise as typed. */
  value: string;
  error: string;
}

declare module "../state" {
  interface AppState {
    /** The photo chosen for the open employee card, as a data URL, until the card is saved. */
    pendingEmpAvatar?: string;
  }
}

declare global {
  interface Globals {
    // Today and the hour are the current city's, never the device's.
    cityDateIso(): string;
    cityHour(): number;
    /** The business date: until 08:00 it is still yesterday. */
    cityOperationalDateIso(): string;
    addDaysIso(date: string, days: number): string;
    formatShortDate(date: string | null | undefined): string;
    formatBusinessDate(date: string | null | undefined): string;
    fmtLeadDate(stamp: string | null | undefined): string;
    nextInterviewLabel(interviews: readonly { time?: string | null }[], today?: boolean): string;

    validatePhone(phone: unknown): PhoneCheck;
    phoneHref(phone: unknown): string;
    telHref(phone: unknown): string;
    maxHref(phone: unknown): string;
    waPhone(phone: unknown): string;
    MAX_BTN_ICON: string;

    STAFF_OPERATIONS_EMPTY_READY: Promise<undefined>;
    HIRING_READY: Promise<undefined>;
    ONBOARDING_READY: Promise<undefined>;
    TEAM_READY: Promise<unknown> | undefined;
    EMPLOYEE_ANALYTICS_GOALS_READY: Promise<unknown> | undefined;
    LIST_SEARCH_READY: Promise<unknown> | undefined;
  }
}
