// Money granted to a person apart from any shift: approved bonuses and the awards for goals. It is in no day's figures.

import { seedBonuses } from "../bonuses/seed";
import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import type { Person } from "./payout";

export interface Award extends Person {
  /** Any date. The award is owed at once, whether that day is closed, open or still to come. */
  date: string;
  amount: number;
  /** What granted it: "bonus:17". */
  source: string;
}

function seededAwards(city: City): Award[] {
  return seedBonuses(city).flatMap(({ id, employeeId, amount, decision }) => {
    const name = city.seed.team.find((person) => person.id === employeeId)?.fullName ?? "";
    return decision?.status === "approved"
      ? { employeeId, name, date: decision.date, amount, source: `bonus:${id}` }
      : [];
  });
}

/** Every payout reads the list anew: pushing to it is all that posting takes. */
export const awardsOf = cityRecords("pay.awards", seededAwards);
