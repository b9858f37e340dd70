import { cityRecords, worldRecords } from "../../ground/records";
import type { City } from "../../ground/world";
import { otherCitiesOf } from "../../pay/people";

const SEEDED_GOAL = 110_000;

/** What a photographer wants to earn in a month, by employee id. Nobody else's business, so it is not audited. */
export const goalsOf = cityRecords("portal.goals", ({ world, seed }) => {
  const employeeId = world.accounts.find(({ login }) => login === "photographer")?.employeeId;
  return new Map(seed.team.filter(({ id }) => id === employeeId).map(({ id }) => [id, SEEDED_GOAL * seed.moneyScale]));
});

/** The list that holds the person's goal: they may have set it before they moved here. */
export function ownGoals(city: City, employeeId: string): Map<string, number> {
  const keeper = [city, ...otherCitiesOf(city, employeeId)].find((each) => goalsOf(each).has(employeeId));
  return goalsOf(keeper ?? city);
}

/** The ids of those who carry one, in whichever city they work by now. */
export const powerbanksOf = worldRecords("portal.powerbanks", () => new Set<string>());
