export interface PhoneCheck {
  ok: boolean;
  /** Trimmed, otherwise as typed, unless a foreign number needed its country's code. */
  value: string;
  error: string;
}

declare global {
  interface Globals {
    // Today is the current city's, never the device's.
    cityDateIso(): string;
  }
}
