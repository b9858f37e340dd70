// A card that was merged into another is listed nowhere, but a write that waited on a device may still name it.
import { asText } from "../../lib/parse";
import { worldRecords } from "../ground/records";
import type { City, Employee, World } from "../ground/world";

/** By the hidden card's id. */
export const aliasesOf = worldRecords("team.aliases", () => new Map<string, { card: Employee; mainId: string }>());

/** The id itself unless it is an alias. A main card may have been merged in its turn. */
export function mainIdOf(world: World, id: string): string {
  const alias = aliasesOf(world).get(id);
  return alias ? mainIdOf(world, alias.mainId) : id;
}

/** Nothing unless the id is an alias. */
export function mainCardOf({ world, employees }: City, id: unknown): Employee | undefined {
  const named = asText(id).trim();
  return aliasesOf(world).has(named) ? employees.find((card) => card.id === mainIdOf(world, named)) : undefined;
}
