import { analysisKey } from "../../lib/domain/analysis";
import type { City } from "../ground/world";
import type { Coordinates } from "./coordinates";

/** The cities are invented, so each has the place of a real district, in the order of the network. */
const CENTRES = [
  [58.0, 56.24],
  [45.04, 38.98],
  [54.19, 45.18],
  [56.03, 92.86],
  [51.17, 51.99],
] as const;

/** How far from the centre the points lie, in degrees. */
const AROUND = [
  [0.012, -0.021],
  [-0.004, 0.009],
  [0.021, 0.017],
  [-0.016, -0.028],
  [0.003, 0.034],
  [-0.023, 0.012],
] as const;

/** The last ones of every city still have to be bound. */
const POINTS_WITHOUT_PLACE = 2;

export function cityCentre({ seed }: City): { lat: number; lng: number } | null {
  const [lat, lng] = CENTRES[seed.index] ?? [];
  return lat === undefined || lng === undefined ? null : { lat, lng };
}

export function seedCoordinates(city: City): Map<string, Coordinates> {
  const centre = cityCentre(city);
  const placed = city.seed.points.slice(0, -POINTS_WITHOUT_PLACE).flatMap((name, place) => {
    const [north = 0, east = 0] = AROUND[place % AROUND.length] ?? [];
    const degrees = (value: number) => Math.round(value * 1e5) / 1e5;
    return centre
      ? [[analysisKey(name), { lat: degrees(centre.lat + north), lon: degrees(centre.lng + east) }] as const]
      : [];
  });
  return new Map(placed);
}
