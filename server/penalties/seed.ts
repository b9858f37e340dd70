/*
 * Makes up the penalties that cities have at the start, worked out from the city's index and its
 * seeded dates by the first rule. The records module clones the result as its working list, so
 * cancelling or accruing leaves these originals alone. That module imports this one, which is why
 * only types are taken from it here.
 */
import { addDaysIso, cityWallClockToMs } from "../../lib/domain/dates";
import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import { daysBack, isForgotten, seededDates } from "../seed/history";
import type { Penalty, PenaltyStep } from "./records";
import { FIRST_RULE, penaltyAt } from "./rule";

/** The first cities always close in time. */
const PUNCTUAL_CITIES = 2;
/**
 * A cancelled case of two stages is taken back on the third day, before a third step is added.
 */
const DAYS_TO_CANCEL = 3;

/** By days before the start; each further city has them a day earlier. */
const LATE_DAYS: Readonly<Record<number, { stage: number; cancelReason?: string }>> = {
  8: { stage: 1 },
  19: { stage: 2, cancelReason: "В городе не было связи, день закрыли сразу после" },
  47: { stage: 2 },
};

/**
 * Gives one case or none, as a list, so that flatMap can drop the punctual days.
 */
function penaltyOf(city: City, sourceDate: string): Penalty[] {
  const { index, moneyScale } = city.seed;
  // Index 2 has no shift and index 3 a shift of 1, so its case of 8 days back lies 9 back; index 7
  // starts again at 0.
  const shift = (index - PUNCTUAL_CITIES) % 5;
  // A forgotten day goes before the table and gets all three steps, without a cancelling.
  const late = isForgotten(city, sourceDate)
    ? { stage: 3, cancelReason: "" }
    : LATE_DAYS[daysBack(city, sourceDate) - shift];
  if (!late) return [];
  const { stage, cancelReason: reason } = late;
  // The moment of the check so many days later, at 09:00 on the city's own clock.
  const checkedAfter = (days: number) =>
    cityWallClockToMs(addDaysIso(sourceDate, days), FIRST_RULE.time, city.timezone);
  // Holds the rise over the day before, as the accrual does: 500, 250, 250 roubles, each times the
  // city's scale.
  const stepOf = (day: number): PenaltyStep => ({
    date: addDaysIso(sourceDate, day),
    amount: (penaltyAt(day, FIRST_RULE) - (day > 1 ? penaltyAt(day - 1, FIRST_RULE) : 0)) * moneyScale,
    at: checkedAfter(day),
  });
  const date = addDaysIso(sourceDate, DAYS_TO_CANCEL);
  return [
    {
      id: `p${city.id}-${sourceDate.replaceAll("-", "")}`,
      sourceDate,
      steps: [stepOf(1), ...Array.from({ length: stage - 1 }, (_unused, place) => stepOf(place + 2))],
      rule: FIRST_RULE,
      ...(reason && { cancelled: { by: "Виктор Лерант", reason, at: checkedAfter(DAYS_TO_CANCEL), date } }),
    },
  ];
}

/** As they stood at the start: the seeded days' marks were made with these. */
export const seededPenalties = cityRecords("penalties.seededPenalties", (city): readonly Penalty[] =>
  city.seed.index < PUNCTUAL_CITIES ? [] : seededDates(city).flatMap((date) => penaltyOf(city, date)),
);
