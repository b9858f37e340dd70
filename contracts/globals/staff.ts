export interface PhoneCheck {
  ok: boolean;
  /** Trimmed, otherwise as typed. */
  value: string;
  error: string;
}

declare global {
  interface Globals {
    // Today and the hour are the current city's, never the device's.
    cityDateIso(): string;
    cityHour(): number;
    /** The business date: until 08:00 it is still yesterday. */
    cityOperationalDateIso(): string;
    addDaysIso(date: string, days: number): string;
    formatBusinessDate(date: string | null | undefined): string;

    telHref(phone: unknown): string;
    waPhone(phone: unknown): string;
  }
}
