// Somebody who is moved to another city in the middle of a shift finishes it where it runs: until then their own account
// stays there, and with it the checks that they take.
import type { DueWork } from "../ground/due-work";
import type { City, World } from "../ground/world";
import { employeeIdOf } from "../pay/day-people";
import { hasEnded, runningDay } from "../workday/days";
import { liveShifts } from "../workday/records";
import { accountsOf } from "./access";
import type { Card } from "./cards";

function isAtWork(city: City, employeeId: string): boolean {
  const day = runningDay(city.world, city);
  const own = liveShifts(day).filter(({ fields }) => employeeIdOf(city, fields) === employeeId && fields.start_time);
  return own.some((shift) => !hasEnded(day, shift));
}

const finishing = ({ cities }: World, { finishesIn }: Card["employee"]) =>
  cities.find(({ code }) => code === finishesIn);

/** Where the person's cabinet and their account are. */
export function cityAtWork({ city, employee }: Card): City {
  return finishing(city.world, employee) ?? city;
}

function sendHome(card: Card): void {
  card.employee.finishesIn = undefined;
  for (const account of accountsOf(card)) {
    account.cities = [card.city.code];
    account.accessRevision = (account.accessRevision ?? 0) + 1;
  }
}

/** `from` is where they were until now. */
export function followCard(card: Card, from: City): void {
  const { city, employee } = card;
  const atWork = finishing(city.world, employee) ?? from;
  if (atWork !== city && isAtWork(atWork, employee.id)) employee.finishesIn = atWork.code;
  else sendHome(card);
}

export const endedShifts: DueWork = {
  name: "people moved in mid-shift",
  everyMs: 60_000,
  run({ world }) {
    for (const city of world.cities) {
      for (const employee of city.employees) {
        const atWork = finishing(world, employee);
        if (atWork && !isAtWork(atWork, employee.id)) sendHome({ city, employee });
      }
    }
  },
};
