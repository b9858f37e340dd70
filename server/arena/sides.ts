// Who may stand in a new duel. Every way of making one takes its sides from here.
import { leaderOf } from "../cities/leaders";
import { Refusal } from "../ground/http";
import { demandInUse } from "../ground/rights";
import type { City } from "../ground/world";
import { employeeIdOf } from "../pay/day-people";
import { hasEnded, peekDay } from "../workday/days";
import { liveShifts } from "../workday/records";
import { type Duel, isLive, isOfCities, type Side } from "./duel";
import { duelsOn, moneyDuelOf } from "./records";
import { shiftsOfEmployee } from "./score";

/**
 * Refuses in order: 404 for an unknown id, then 409 without a shift on the day, then 409 for
 * someone already in a money duel that day. The side's key is the employee id alone, so lineUp
 * also turns away the same person entered for two different dates.
 */
export function photographerSide(city: City, date: string, employeeId: string): Side {
  const employee = city.employees.find(({ id }) => id === employeeId);
  if (!employee) throw new Refusal(404, "Сотрудник не найден");
  const { fullName: name } = employee;
  if (!shiftsOfEmployee(peekDay(city, date), employeeId).length) {
    throw new Refusal(409, `${name}: нет выхода в этот рабочий день`, { code: "DUEL_NOT_ON_SHIFT" });
  }
  if (moneyDuelOf(city, date, employeeId)) {
    throw new Refusal(409, `${name}: в этот рабочий день уже есть денежная заруба`, { code: "DUEL_PARTICIPANT_BUSY" });
  }
  return { key: employeeId, name, city, date, confirmed: false };
}

/**
 * The key is the city code. The leader's id and name are copied into the side, and leaderPostings
 * later books the money to that stored id without asking the city who leads it.
 */
export function citySide(city: City, date: string): Side {
  demandInUse(city);
  const leader = leaderOf(city);
  if (!leader) throw new Refusal(409, `${city.title}: руководитель города не назначен`, { code: "DUEL_NO_LEADER" });
  return {
    key: city.code,
    name: city.title,
    city,
    date,
    leader: { id: leader.id, fullName: leader.fullName },
    confirmed: false,
  };
}

/** Two or more different sides that count in one currency. */
export function lineUp(sides: readonly Side[]): Duel["sides"] {
  const [first, ...others] = sides;
  // An empty list fails on the first test and a single side on the second. Repeated keys shrink
  // the set: a, b, a leaves 2 keys for 3 sides and is refused.
  if (!first || !others.length || new Set(sides.map(({ key }) => key)).size < sides.length) {
    throw new Refusal(400, "Нужны минимум два разных участника");
  }
  if (others.some(({ city }) => city.currencyCode !== first.city.currencyCode)) {
    throw new Refusal(409, "Выбери города с одинаковой валютой");
  }
  return [first, ...others];
}

/** Two leaders who challenge each other at the same moment must not stake twice. */
export function demandNoTwin(sides: Duel["sides"]): void {
  // Sorting makes A against B equal to B against A. The date is part of each entry, so the same
  // cities on another day are no twins.
  const names = (list: readonly Side[]) =>
    list
      .map(({ key, date }) => `${key} ${date}`)
      .sort()
      .join();
  const isTwin = (duel: Duel) => isOfCities(duel) && isLive(duel) && names(duel.sides) === names(sides);
  // Searching one side's city and day is enough, because a twin has to contain that very side.
  if (duelsOn(sides[0].city, sides[0].date).some(isTwin)) {
    throw new Refusal(409, "Между этими городами сегодня уже есть заруба", { code: "DUEL_ALREADY_LIVE" });
  }
}

/** The employees with a shift on the day, in the order of its cards. */
export function rosterOf(city: City, date: string) {
  const day = peekDay(city, date);
  // The set folds several shifts of one person into one entry and keeps the order in which ids
  // first appear.
  const ids = new Set(liveShifts(day).map(({ fields }) => employeeIdOf(city, fields)));
  return [...ids].flatMap((id) => {
    const employee = city.employees.find((card) => card.id === id);
    // An id without an employee card in this city is dropped from the roster.
    if (!employee) return [];
    const shifts = shiftsOfEmployee(day, id);
    const running = shifts.find((shift) => !hasEnded(day, shift));
    return { day, employee, shifts, running, shown: running ?? shifts.at(-1) };
  });
}

export type RosterEntry = ReturnType<typeof rosterOf>[number];
