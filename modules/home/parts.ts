import { createClassicParts } from "./classic";
import type { Home, Part } from "./context";
import { createCashPace } from "./pace";

/** Everything beside the active board itself, in the order in which it is painted. */
export function createParts(home: Home): Part[] {
  return [createCashPace(home), ...createClassicParts(home)];
}
