// The funnel's counts: a manager has seen the arena, or a practice match's result. A failure is nobody's concern.
import type { ArenaEvent, ArenaMode } from "../../contracts/arena";
import type { Host } from "../../contracts/host";
import { isObserver } from "../../lib/screen/arena-review";
import { createCommand } from "../../lib/screen/command";
import { DIRECT_KEYS } from "./commands/sender";

export function createViewEvents(host: Host, page: HTMLElement) {
  const command = createCommand(host, { ...DIRECT_KEYS, failure: "Операция с зарубой не выполнена" });
  const accepted = new Set<string>();

  async function recordManagerArenaEvent(mode: ArenaMode, matchId?: string): Promise<void> {
    const city = host.city.code();
    const about = [city, host.state.date, mode, matchId ?? "view"].join("|");
    if (accepted.has(about) || isObserver(host) || !navigator.onLine) return;
    const body: ArenaEvent = { city, event: matchId ? "result_view" : "arena_view", mode, matchId };
    const outcome = await command.send({ path: "/api/work-day/arena-events", body, about });
    if (outcome.kind === "accepted") accepted.add(about);
  }

  function onSight(entries: IntersectionObserverEntry[]): void {
    for (const { target } of entries.filter(({ isIntersecting }) => isIntersecting)) {
      results.unobserve(target);
      void recordManagerArenaEvent("practice", target.getAttribute("data-manager-arena-result") ?? "");
    }
  }
  const results = new IntersectionObserver(onSight, { threshold: 0.5 });
  host.signal.addEventListener("abort", () => results.disconnect());

  function observeManagerArenaResults(): void {
    results.disconnect();
    for (const card of page.querySelectorAll("[data-manager-arena-result]")) results.observe(card);
  }

  return { recordManagerArenaEvent, observeManagerArenaResults };
}
