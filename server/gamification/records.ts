import { worldRecords } from "../ground/records";
import type { World } from "../ground/world";
import { factoryGamification } from "./factory";

export const gamificationOf = worldRecords(factoryGamification);

const mentioned = worldRecords(() => new Set<string>());

/** Those of the badges that their owner has not been told of yet. One that is lost and won again is no news. */
export function firstMentions<Badge extends { code: string }>(
  world: World,
  owner: string,
  badges: readonly Badge[],
): Badge[] {
  const keyOf = ({ code }: Badge) => JSON.stringify([owner, code]);
  const fresh = badges.filter((badge) => !mentioned(world).has(keyOf(badge)));
  for (const badge of fresh) mentioned(world).add(keyOf(badge));
  return fresh;
}
