/** A city's salary rates, by level letter. */
export interface SalaryRates {
  /** Fractions of the takings: one flat rate, or one for each of three brackets. */
  tiers: Readonly<Record<string, readonly number[]>>;
  /** The takings at which the second and the third rate begin. */
  bounds: Readonly<Record<string, readonly [lower: number, upper: number]>>;
  /** The trainer's fraction of a first-day shift's takings. */
  trainee: number;
}

export interface ReferredShift {
  /** The level letter. */
  status: string;
  referral_enabled?: boolean;
  referrer_employee_id?: string | number | null;
  employee_id?: string | number | null;
}
