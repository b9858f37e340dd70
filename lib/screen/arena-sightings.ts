// The funnel's counts: somebody has seen the arena, or a match's result. A failure is nobody's concern.
import type { ArenaEvent } from "../../contracts/arena";
import type { Host } from "../../contracts/host";
import { isObserver } from "./arena-review";
import { DIRECT_KEYS } from "./arena-sender";
import { createCommand } from "./command";

/** What the server has accepted for an `occasion`, which names whose day it is, is not told again. */
export function createSightings(host: Host, path: string) {
  const command = createCommand(host, { ...DIRECT_KEYS, failure: "Операция с зарубой не выполнена" });
  const accepted = new Set<string>();

  return async function record(occasion: string, sight: Omit<ArenaEvent, "event">): Promise<void> {
    const about = [occasion, sight.mode, sight.matchId ?? "view"].join("|");
    if (accepted.has(about) || isObserver(host) || !navigator.onLine) return;
    const body: ArenaEvent = { ...sight, event: sight.matchId ? "result_view" : "arena_view" };
    const outcome = await command.send({ path, body, about });
    if (outcome.kind === "accepted") accepted.add(about);
  };
}

/** Call the answer after every paint. Each of the results is then reported once, when half of it is on screen. */
export function watchResults(host: Host, root: Element, selector: string, onSight: (result: Element) => unknown) {
  function hear(entries: IntersectionObserverEntry[]): void {
    for (const { target } of entries.filter(({ isIntersecting }) => isIntersecting)) {
      results.unobserve(target);
      onSight(target);
    }
  }
  const results = new IntersectionObserver(hear, { threshold: 0.5 });
  host.signal.addEventListener("abort", () => results.disconnect());

  return function observe(): void {
    results.disconnect();
    for (const result of root.querySelectorAll(selector)) results.observe(result);
  };
}
