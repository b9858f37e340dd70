// What a city is charged for a working day that it did not close in time.
import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import { seededPenalties } from "./seed";

export interface Penalty {
  id: string;
  /** The day that was not closed. */
  sourceDate: string;
  /** The day whose transfer carries it. */
  effectiveDate: string;
  /** Whole units. */
  amount: number;
  /** How many days it was overdue, up to three. */
  stage: number;
  createdAt: number;
  lastAccruedAt: number;
  /** The accrual stays; `date` is the day whose transfer gives the amount back. */
  cancelled?: { by: string; reason: string; at: number; date: string };
}

/** Adds to the transfer of its date; the cancelling of a penalty is a negative posting. */
export interface PenaltyPosting {
  date: string;
  amount: number;
}

export interface FoundPenalty {
  city: City;
  record: Penalty;
}

export const penaltiesOf = cityRecords((city) => structuredClone([...seededPenalties(city)]));

export function postingsOf(penalties: readonly Penalty[]): PenaltyPosting[] {
  return penalties.flatMap(({ effectiveDate, amount, cancelled }) => [
    { date: effectiveDate, amount },
    ...(cancelled ? [{ date: cancelled.date, amount: -amount }] : []),
  ]);
}

export function penaltyPostingsOf(city: City): PenaltyPosting[] {
  return postingsOf(penaltiesOf(city));
}
