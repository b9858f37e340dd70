import { citiesInUse } from "../../ground/rights";
import type { City } from "../../ground/world";

/** The network of a board: roubles and tenge are never set against each other. */
export function citiesOfOneCurrency({ world, currencyCode }: City): City[] {
  return citiesInUse(world).filter((city) => city.currencyCode === currencyCode);
}

/** The largest figure is first. Equal ones keep their order, so every place has one holder. */
export function ranked<Row>(rows: readonly Row[], figureOf: (row: Row) => number): (Row & { rank: number })[] {
  return rows
    .toSorted((one, other) => figureOf(other) - figureOf(one))
    .map((row, place) => ({ ...row, rank: place + 1 }));
}
