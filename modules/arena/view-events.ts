// The funnel's counts: a manager has seen the arena, or a practice match's result.
import type { ArenaMode } from "../../contracts/arena";
import type { Host } from "../../contracts/host";
import { createSightings, watchResults } from "../../lib/screen/arena-sightings";

export function createViewEvents(host: Host, page: HTMLElement) {
  const record = createSightings(host, "/api/work-day/arena-events");

  // The city is read once per call, so the key and the body name the same one. The key holds just
  // city and date; mode and match id travel in the body.
  function recordManagerArenaEvent(mode: ArenaMode, matchId?: string): Promise<void> {
    const city = host.city.code();
    return record(`${city}|${host.state.date}`, { city, mode, matchId });
  }

  // Each card seen is recorded as practice, with its attribute's value as the match id, or an
  // empty string when the attribute is absent.
  const observeManagerArenaResults = watchResults(host, page, "[data-manager-arena-result]", (card) =>
    recordManagerArenaEvent("practice", card.getAttribute("data-manager-arena-result") ?? ""),
  );

  return { recordManagerArenaEvent, observeManagerArenaResults };
}
