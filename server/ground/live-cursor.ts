import type { City, World } from "./world";

/**
 * Tells every open screen that a city's business data changed; null stands for all cities. An audit event does so by
 * itself. Presence and preferences do not count.
 */
export function raiseCursor(world: World, city: City | null): void {
  world.cursor += 1;
  for (const changed of city ? [city] : world.cities) changed.cursor = world.cursor;
}
