// Watches a new city while it is being connected, for as long as the wizard shows it.
import type { AdminCity } from "../../../contracts/cities";
import type { Host } from "../../../contracts/host";
import { serverNow } from "../../../lib/net/server-clock";
import { errorMessage } from "../../../lib/parse";
import { parseConnection } from "../record";
import { askCities } from "../team/people";
import type { Connection } from "./progress-view";

const POLL_MS = 4000;
const AFTER_FAILURE_MS = 5000;
const ENDED = ["ready", "paused", "error", "archived"];

/** Rarely while the next attempt is far off. Nothing once the city stands still. */
export function pauseBefore({ automation, provision }: Connection, now = serverNow()): number | undefined {
  if (ENDED.includes(provision.status)) return undefined;
  if (provision.status !== "retry_wait") return POLL_MS;
  const left = Date.parse(automation.nextAttemptAt || provision.nextAttemptAt) - now;
  return left > 300_000 ? 60_000 : left > 60_000 ? 30_000 : 10_000;
}

export function createFollower(host: Host, heard: { of(city: AdminCity): void; failed(message: string): void }) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** A look that began before the last `follow` or `stop` says nothing any more. */
  let turn = 0;

  function stop(): void {
    turn += 1;
    clearTimeout(timer);
  }

  async function follow(known: AdminCity): Promise<void> {
    stop();
    const own = turn;
    let pause: number | undefined = AFTER_FAILURE_MS;
    try {
      const path = `/api/cities/${encodeURIComponent(known.id)}/automation`;
      const city = parseConnection(await askCities(host, path, "Не удалось получить статус"), known);
      if (own !== turn) return;
      heard.of(city);
      pause = pauseBefore(city);
    } catch (error) {
      if (own !== turn) return;
      heard.failed(errorMessage(error, "Не удалось получить статус"));
    }
    if (pause && !host.signal.aborted) timer = setTimeout(() => void follow(known), pause);
  }

  host.signal.addEventListener("abort", stop);
  return { follow, stop };
}
