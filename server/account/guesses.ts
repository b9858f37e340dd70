// A machine can try passwords all night. In memory alone: a restart forgives ten tries, which helps nobody.
import { Refusal } from "../ground/http";
import type { World } from "../ground/world";

const MOST_WRONG = 10;
const WINDOW_MS = 60_000;

const worlds = new WeakMap<World, Map<string, number[]>>();

function triesIn(world: World): Map<string, number[]> {
  const tries = worlds.get(world) ?? new Map<string, number[]>();
  worlds.set(world, tries);
  return tries;
}

/**
 * Answers what `compare` finds. After ten wrong passwords within a minute the login must wait, whether anybody has it or not. A
 * try counts from its start, since they can come all at once.
 */
export async function asOneGuess(world: World, login: string, compare: () => Promise<boolean>): Promise<boolean> {
  const [tries, now] = [triesIn(world), world.now()];
  for (const [known, moments] of tries) {
    const recent = moments.filter((moment) => now - moment < WINDOW_MS);
    if (recent.length) tries.set(known, recent);
    else tries.delete(known);
  }
  const recent = tries.get(login) ?? [];
  if (recent.length >= MOST_WRONG) {
    throw new Refusal(429, "Слишком много неверных паролей. Подожди минуту и попробуй снова");
  }
  tries.set(login, [...recent, now]);
  const isRight = await compare();
  if (isRight) tries.delete(login);
  return isRight;
}
