import { cityRecords } from "../ground/records";
import type { Person } from "./payout";

/** A stake won (above 0) or lost, in whole units, on a date on which the city worked. */
export interface DuelPosting extends Person {
  date: string;
  amount: number;
}

/** The arena writes its finals here. Every payout reads the list anew, so nothing kept has to be forgotten. */
export const duelPostingsOf = cityRecords((): DuelPosting[] => []);
