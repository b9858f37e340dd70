import type { Home, Part } from "./context";

/** Everything beside the active board itself, in the order in which it is painted. */
export function createParts(_home: Home): Part[] {
  return [];
}
