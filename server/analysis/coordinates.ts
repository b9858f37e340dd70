// Where a city's points lie on the map. A point is known by its name, as the shifts know it.
import type { PointBoundReply, PointCoordsReply } from "../../contracts/analysis";
import { analysisKey } from "../../lib/domain/analysis";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { decimalOf, readText } from "../ground/fields";
import { Refusal } from "../ground/http";
import { cityRecords } from "../ground/records";
import { isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { directoryOf, mainNames, namesInUse } from "../points/records";
import { cityCentre, seedCoordinates } from "./seed";

export interface Coordinates {
  lat: number;
  lon: number;
}

/** By `analysisKey`. */
const coordinatesOf = cityRecords("analysis.coordinates", seedCoordinates);

interface Placed {
  city: City;
  name: string;
}

export const placeTrail = auditTrail<Placed>({
  entity: "point_coordinates",
  right: isManagement,
  describe: ({ city, name }) => ({
    id: `${city.code}:${analysisKey(name)}`,
    city,
    fields: { name, ...coordinatesOf(city).get(analysisKey(name)) },
    target: { route: "points", recordLabel: name },
  }),
});

/** Without a place the point can be bound anew. */
export function setPlace(call: Call, point: Placed, place: Coordinates | undefined, reason?: string): void {
  const [places, key] = [coordinatesOf(point.city), analysisKey(point.name)];
  placeTrail.changed(call, point, { action: "point_coordinates.set", reason }, () =>
    place ? places.set(key, place) : places.delete(key),
  );
}

/** In every spelling that a sheet may show. */
function knownNames(city: City): string[] {
  const directory = directoryOf(city).cards.flatMap(({ name, aliases }) => [name, ...aliases]);
  return [...new Set([...namesInUse(city), ...directory])];
}

function readDegrees(value: unknown, label: string, most: number): number {
  // To ten centimetres: the history shows it, and a click on the map has fourteen places.
  const degrees = Math.round(decimalOf(value) * 1e6) / 1e6;
  if (Math.abs(degrees) <= most) return degrees;
  throw new Refusal(422, `${label}: нужно число от ${-most} до ${most}`);
}

export const coordinateRoutes = [
  read("GET /api/point-coords", {
    who: isManagement,
    find: namedCity,
    reply(_call, { city }): PointCoordsReply {
      const nameOf = mainNames(city);
      const found = knownNames(city).flatMap((name) => {
        const coordinates = coordinatesOf(city).get(analysisKey(name));
        return coordinates ? [[name, coordinates] as const] : [];
      });
      // One that was placed under a former name keeps its place.
      const placed = [...found.map(([name, coordinates]) => [nameOf(name), coordinates] as const), ...found];
      return { ok: true, city: city.code, center: cityCentre(city), coords: Object.fromEntries(placed) };
    },
  }),
  write("POST /api/point-coords", {
    who: isManagement,
    find: namedCity,
    apply(call, { city }): PointBoundReply {
      const name = readText(call.input.name, "Точка", 120).trim();
      const isKnown = knownNames(city).some((known) => analysisKey(known) === analysisKey(name));
      if (!isKnown) throw new Refusal(404, "Точка не найдена");
      const place: Coordinates = {
        lat: readDegrees(call.input.lat, "Широта", 90),
        lon: readDegrees(call.input.lon, "Долгота", 180),
      };
      setPlace(call, { city, name }, place);
      return { ok: true, name, ...place };
    },
  }),
];
