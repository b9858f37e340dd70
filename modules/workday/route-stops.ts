import type { RoutePoint, WorkdayRow } from "../../contracts/workday";

/** A point of a route under a number of its own, which stays when another one before it goes. */
export interface Stop {
  id: string;
  point: RoutePoint;
}

const known = new WeakMap<WorkdayRow, readonly Stop[]>();
let newest = 0;

/** Every read of the day brings the points as new records: they are known again by themselves, or by their place. */
export function stopsOf(row: WorkdayRow): readonly Stop[] {
  const left = [...(known.get(row) ?? [])];
  const stops = row.routePoints.map((point) => {
    const same = left.find((stop) => stop.point === point) ?? left.find((stop) => isSamePlace(stop.point, point));
    if (same) left.splice(left.indexOf(same), 1);
    return { id: same?.id ?? String(++newest), point };
  });
  known.set(row, stops);
  return stops;
}

function isSamePlace(one: RoutePoint, other: RoutePoint): boolean {
  return one.location_name.trim() !== "" && one.location_name.trim() === other.location_name.trim();
}
