import type { Achievement, GamifConfig } from "../../contracts/gamif-config";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { worldRecords } from "../ground/records";
import { timestamp, type World } from "../ground/world";
import { factoryGamification } from "./factory";

export const gamificationOf = worldRecords("gamification.gamification", factoryGamification);

/** What an achievement was given for until that date. Whoever had it by then keeps it. */
export interface FormerRule {
  rule: Achievement["rule"];
  until: string;
}

/** By the achievement's code, for photographers and each role. */
type FormerRules = Record<"photographers" | keyof GamifConfig["roleAchievements"], Map<string, FormerRule[]>>;

export const formerRulesOf = worldRecords(
  "gamification.formerRules",
  (): FormerRules => ({ photographers: new Map(), cityLead: new Map(), regional: new Map() }),
);

const listsOf = ({ achievements, roleAchievements }: GamifConfig) => ({
  photographers: achievements,
  ...roleAchievements,
});

/** Before `next` takes the place of the present rules. */
export function keepFormerRules(world: World, next: GamifConfig): void {
  const [present, wanted] = [listsOf(gamificationOf(world)), listsOf(next)];
  const until = timestamp(world.now()).slice(0, 10);
  for (const [scope, former] of Object.entries(formerRulesOf(world)) as [
    keyof FormerRules,
    Map<string, FormerRule[]>,
  ][])
    for (const { code, rule } of present[scope]) {
      const changed = wanted[scope].find((one) => one.code === code);
      if (changed && !isCanonicallyEqual(changed.rule, rule))
        former.set(code, [...(former.get(code) ?? []), { rule, until }]);
    }
}

const mentioned = worldRecords("gamification.mentioned", () => new Set<string>());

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
