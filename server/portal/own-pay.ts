// What a photographer's pay is made of, in words that they can check.
import type { PortalBonus, PortalOtherPay } from "../../contracts/portal-today";
import type { Period } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { bonusesOf } from "../bonuses/records";
import { awardsOf } from "../pay/awards";
import type { PersonDay } from "../pay/day-people";
import type { PersonFigures } from "../pay/payout";
import { otherCitiesOf } from "../pay/people";
import type { Cabinet } from "./photographer";

export function otherPayOf({ trainee, referralBonus, duelAdjustment }: PersonFigures): PortalOtherPay {
  return { trainee, referralBonus, duelAdjustment };
}

/** By day: each that was granted for a reason, then the rest. */
export function bonusesWithin(
  { city, employee: { id } }: Pick<Cabinet, "city" | "employee">,
  { from, to }: Period,
): (day: Pick<PersonDay, "date" | "bonus">) => PortalBonus[] {
  // Gathered once for the whole period, from the present city and the others they worked in; the
  // returned function then only filters it by day.
  const granted = [city, ...otherCitiesOf(city, id)].flatMap((each) =>
    awardsOf(each).flatMap(({ employeeId, date, amount, source }) => {
      // ISO dates compare correctly as text, and both ends of the period count.
      if (employeeId !== id || date < from || to < date) return [];
      // An award with no matching bonus or an empty reason is dropped here, but its money is not
      // lost: it shows up in the day's rest.
      const reason = bonusesOf(each).find((bonus) => source === `bonus:${bonus.id}`)?.reason;
      return reason ? { date, amount, reason } : [];
    }),
  );
  return ({ date, bonus }) => {
    const reasoned = granted.filter((each) => each.date === date).map(({ amount, reason }) => ({ amount, reason }));
    // With a day's bonus of 1000 and reasoned awards of 300 and 200, a third line of 500 without a
    // reason is added, so that the lines add up to the bonus. A rest of 0 adds no line.
    const rest = bonus - sumOf(reasoned, ({ amount }) => amount);
    return rest ? [...reasoned, { amount: rest, reason: "" }] : reasoned;
  };
}
