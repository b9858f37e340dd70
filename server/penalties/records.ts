// What a city is charged for a working day that it did not close in time.
import type { UnclosedPenaltyConfig } from "../../contracts/approvals";
import { sumOf } from "../../lib/domain/money";
import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import { seededPenalties } from "./seed";

/** Adds to the transfer of its date; the cancelling of a penalty is a negative posting. */
export interface PenaltyPosting {
  date: string;
  /** Whole units of the city's currency. */
  amount: number;
}

export interface PenaltyStep extends PenaltyPosting {
  at: number;
}

export interface Penalty {
  id: string;
  /** The day that was not closed. */
  sourceDate: string;
  /** One for each day that it was overdue, the first at least. */
  steps: readonly [PenaltyStep, ...PenaltyStep[]];
  /** As it was when the case began: a later change leaves the case alone. */
  rule: UnclosedPenaltyConfig;
  /** The accrual stays; `date` is the day whose transfer gives the amount back. */
  cancelled?: { by: string; reason: string; at: number; date: string };
}

export interface FoundPenalty {
  city: City;
  record: Penalty;
}

export const penaltiesOf = cityRecords("penalties.penalties", (city) => structuredClone([...seededPenalties(city)]));

export function amountOf({ steps }: Pick<Penalty, "steps">): number {
  return sumOf(steps, ({ amount }) => amount);
}

export function postingsOf(penalties: readonly Penalty[]): PenaltyPosting[] {
  return penalties.flatMap((penalty) => [
    ...penalty.steps,
    ...(penalty.cancelled ? [{ date: penalty.cancelled.date, amount: -amountOf(penalty) }] : []),
  ]);
}

export function penaltyPostingsOf(city: City): PenaltyPosting[] {
  return postingsOf(penaltiesOf(city));
}
