export interface PhoneCheck {
  ok: boolean;
  /** Trimmed, otherwise as typed. */
  value: string;
  error: string;
}

declare global {
  interface Globals {
    // Today is the current city's, never the device's.
    cityDateIso(): string;
  }
}
