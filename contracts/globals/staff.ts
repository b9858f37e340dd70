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
    /** The business date: until 08:00 it is still yesterday. */
    cityOperationalDateIso(): string;
  }
}
