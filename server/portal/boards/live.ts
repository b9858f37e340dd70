// The running day's race, by the takings on the managers' cards.
import type { LeaderPlace, PortalArenaItem, PortalLeaderLive } from "../../../contracts/portal-today";
import { rankProgress } from "../../gamification/ranks";
import type { City } from "../../ground/world";
import { peopleOn } from "../../pay/people";
import { businessDate, hasEnded, momentOn } from "../../workday/days";
import { liveShifts } from "../../workday/records";
import type { Cabinet } from "../photographer";
import { presentDay } from "../today/shift";
import { citiesOfOneCurrency, ranked } from "./ranking";

type Runner = PortalLeaderLive["top3"][number];

/**
 * An empty handle falls back to the name as well as a missing employee does, which is why this is
 * `||` and not `??`.
 */
function handleOf(city: City, employeeId: string, name: string): string {
  return city.employees.find(({ id }) => id === employeeId)?.telegram.replace(/^@/, "") || name;
}

function runners(cities: readonly City[], ownId: string): Runner[] {
  // People without an exit today or without a name are left out before ranking, so they take up no
  // place and are not counted in `total`.
  const everybody = cities.flatMap((city) =>
    peopleOn(city, businessDate(city))
      .filter(({ exits, name }) => exits && name)
      .map(({ employeeId, name, revenue }) => {
        return { employee: handleOf(city, employeeId, name), employeeId, revenue, isMe: employeeId === ownId };
      }),
  );
  return ranked(everybody, ({ revenue }) => revenue);
}

function placeAmong(field: readonly Runner[]): LeaderPlace {
  const own = field.find(({ isMe }) => isMe);
  // Ranks start at 1 and indexes at 0, so the neighbour above stands at rank - 2: rank 3 looks at
  // index 1. For the leader that is index -1, which gives undefined. It holds only while `field`
  // is the whole ranked list.
  const ahead = own && field[own.rank - 2];
  // Rank 0 means that the person is not in the race.
  return {
    rank: own?.rank ?? 0,
    revenue: own?.revenue ?? 0,
    total: field.length,
    ahead: ahead && { employee: ahead.employee, revenue: ahead.revenue },
  };
}

export function leaderLive({ city, employee }: Cabinet): PortalLeaderLive {
  const network = runners(citiesOfOneCurrency(city), employee.id);
  // The same person can hold different places in the two fields. Those without takings are ranked
  // but kept out of the top, which may thus have fewer than three rows.
  return {
    network: placeAmong(network),
    city: placeAmong(runners([city], employee.id)),
    top3: network.filter(({ revenue }) => revenue > 0).slice(0, 3),
  };
}

/** Today's finished shifts, the latest first. */
export function arenaFeed({ city: home, employee }: Cabinet, limit: number): PortalArenaItem[] {
  const finished = citiesOfOneCurrency(home).flatMap((city) => {
    const day = presentDay(city);
    // A shift without an end time gets moment 0 and sorts behind those with one. The limit is
    // applied after the cities are joined and sorted, so it bounds the whole feed and not each
    // city.
    return liveShifts(day)
      .filter((shift) => shift.fields.revenue > 0 && shift.fields.employee_name && hasEnded(day, shift))
      .map(({ fields }) => ({ city, fields, at: fields.end_time ? momentOn(city, day.date, fields.end_time) : 0 }));
  });
  return finished
    .sort((one, other) => other.at - one.at)
    .slice(0, limit)
    .map(({ city, fields: { employee_id, employee_name, revenue } }) => ({
      employee: handleOf(city, employee_id, employee_name),
      revenue,
      isMe: employee_id === employee.id,
      rank: rankProgress(city, revenue).current,
    }));
}
