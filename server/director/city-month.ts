// A city's month as the director reads it: the cities' own day figures, and nothing computed again.

import { datesOfMonth } from "../../lib/domain/calendar";
import { isInNetworkCurrency } from "../../lib/domain/director";
import { groupedBy } from "../../lib/grouped";
import { bookedOf, expensesOf, listedExpenses } from "../expenses/records";
import type { City, World } from "../ground/world";
import { penaltyPostingsOf } from "../penalties/records";
import { workOn } from "../summary/periods";
import { hasWorked } from "../workday/days";
import { type DayMoney, financeOf } from "../workday/finance";

export interface CityDay extends DayMoney {
  /** It has shifts and is not closed. */
  isOpen: boolean;
  checkCount: number;
}

/** An archived city keeps its place in the months in which it worked, or in which money was spent on it. */
export function citiesOfMonths(world: World): City[] {
  return world.cities.filter((city) => !city.isArchived || hasWorked(city) || listedExpenses(city).length > 0);
}

/** The cities whose money is added up. */
export function networkCities(world: World): City[] {
  return citiesOfMonths(world).filter(isInNetworkCurrency);
}

/** Every date of the month, in order. */
export function cityDays(city: City, month: string): CityDay[] {
  const isOfMonth = ({ date }: { date: string }) => date.startsWith(month);
  const dateOf = ({ date }: { date: string }) => date;
  const expenses = groupedBy(expensesOf(city).filter(isOfMonth), dateOf);
  const penalties = groupedBy(penaltyPostingsOf(city).filter(isOfMonth), dateOf);
  return datesOfMonth(month).map((date) => {
    const work = workOn(city, date);
    const money = financeOf(work, bookedOf(expenses.get(date) ?? [], penalties.get(date) ?? []));
    return { ...money, isOpen: money.exits > 0 && !work.isClosed, checkCount: work.checkCount };
  });
}
