// What closing or reopening a month stands on while it waits on a device: the months that were closed then.
import type { Entity } from "../ground/offline/operation";
import type { World } from "../ground/world";
import { closedMonths } from "./status";

export const closureFacts = (world: World) => Object.fromEntries(closedMonths(world).map((month) => [month, "closed"]));
const baselineOf = (world: World) => ({ kind: "director", city: "personal", facts: closureFacts(world) });

export function closuresContext(world: World) {
  const closures = closedMonths(world).map((month) => ({ month, closed: true }));
  return { current: baselineOf(world), display: { closures: closures.reverse() } };
}

export const closuresEntity: Entity<{ city: null; world: World }> = {
  entityKey: () => "finance:director:personal",
  baseline: ({ world }) => baselineOf(world),
  conflictCode: "FINANCE_CONFLICT",
  marks: ({ world }) => closureFacts(world),
};
