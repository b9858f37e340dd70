// Where a domain keeps its data. The world knows no domain; each hangs its own records on it.
import { asText } from "../../lib/parse";
import type { Call } from "./call";
import { Refusal } from "./http";
import type { City, World } from "./world";

type RecordsOf<Place, Records> = (place: Place) => Records;

interface Kept<Records> {
  records: Records;
  /** Somebody has asked for them, and may have changed them, since this was last set to false. */
  wereUsed: boolean;
}

interface Store {
  made: WeakMap<object, Kept<object>>;
  /** Seeds what nobody has asked for yet. */
  make(world: World): void;
}

/** All that any domain keeps, by its name, for whoever stores the world. */
export const STORES = new Map<string, Store>();

function madeOnFirstUse<Place extends object, Records extends object>(
  name: string,
  seed: RecordsOf<Place, Records>,
  placesIn: (world: World) => readonly Place[],
): RecordsOf<Place, Records> {
  if (STORES.has(name)) throw new Error(`Two stores are called "${name}"`);
  const made = new WeakMap<Place, Kept<Records>>();
  STORES.set(name, { made, make: (world) => placesIn(world).forEach(recordsOf) });
  return recordsOf;

  function recordsOf(place: Place): Records {
    const known = made.get(place);
    if (known) known.wereUsed = true;
    // The seed may have asked for them itself.
    const records = known?.records ?? seed(place);
    if (!known) made.set(place, { records, wereUsed: true });
    return records;
  }
}

/**
 * `const expensesOf = cityRecords("expenses.expenses", seedExpenses)`: a city's are seeded when first asked for, and changed in
 * place. Under their name they lie on the disk, so it stays when the constant gets another one.
 */
export function cityRecords<Records extends object>(
  name: string,
  seed: (city: City) => Records,
): (city: City) => Records {
  return madeOnFirstUse(name, seed, ({ cities }) => cities);
}

/** `cityRecords` for what belongs to the whole network. */
export function worldRecords<Records extends object>(
  name: string,
  seed: (world: World) => Records,
): (world: World) => Records {
  return madeOnFirstUse(
    name,
    (world) => amongFirstCities(world, () => seed(world)),
    (world) => [world],
  );
}

/** Runs a seed for the demo's own cities only: one that somebody has founded since has no past. */
function amongFirstCities<Result>(world: World, seed: () => Result): Result {
  const { cities } = world;
  world.cities = cities.filter(({ seed: { points } }) => points.length);
  try {
    return seed();
  } finally {
    world.cities = cities;
  }
}

/** Decimal, rising, and never given twice, whatever the kind of record. */
export function newId(world: World): string {
  world.lastId += 1;
  return String(world.lastId);
}

/** The first record of any city that fits, with that city; 404 with the words of `missing` when there is none. */
export function findInCities<Item>(
  world: World,
  recordsOf: (city: City) => readonly Item[],
  fits: (record: Item) => boolean,
  missing: string,
): { city: City; record: Item } {
  for (const city of world.cities) {
    const record = recordsOf(city).find(fits);
    if (record) return { city, record };
  }
  throw new Refusal(404, missing);
}

/** For a route's `find`: the record that the call names by `id`. */
export function recordById<Item extends { id: string | number }>(
  { world, input }: Call,
  recordsOf: (city: City) => readonly Item[],
  missing: string,
) {
  return findInCities(world, recordsOf, ({ id }) => String(id) === asText(input.id), missing);
}

/** In place, since a domain's list is the one that everybody holds. */
export function removeWhere<Item>(records: Item[], fits: (record: Item) => boolean): void {
  records.splice(0, records.length, ...records.filter((record) => !fits(record)));
}
