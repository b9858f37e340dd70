import type { Host } from "../../../contracts/host";
import { globals } from "../../../lib/globals";
import { accepted, exchange } from "../../../lib/net/api";
import { type Month, parseMonth, UNAVAILABLE } from "./model";
import { MONTH_LIMIT_MS, monthUrl } from "./read";

const READS_AT_ONCE = 4;
/** Whoever only looks into another screen finds them again: a large network's are forty requests. */
const KEPT_BETWEEN_VISITS_MS = 5 * 60_000;

/** One month of every city that has been read: for the race, and to show a city at once when it is chosen. */
export function createCityMonths(host: Host) {
  const months = new Map<string, Month>();
  /** When each was read. */
  const readAt = new Map<string, number>();
  let run: AbortController | undefined;
  let place = host.city.code();

  /** In the city that is left as in the one that is entered, the person may write from any screen. */
  function notePlace(): void {
    for (const city of [place, host.city.code()]) readAt.delete(city);
    place = host.city.code();
  }
  addEventListener("tarkel:city-changed", notePlace, { signal: host.signal });

  function keep(data: Month): void {
    months.set(data.city, data);
    readAt.set(data.city, Date.now());
  }

  function get(city: string, month: string): Month | undefined {
    const known = months.get(city);
    return known?.month === month ? known : undefined;
  }

  async function readCity(city: string, month: string, signal: AbortSignal): Promise<void> {
    const isCurrent = host.capture();
    const answer = await exchange(host.transport, monthUrl(city, month), { cache: "no-store", signal }, MONTH_LIMIT_MS);
    const data = parseMonth(accepted(answer, UNAVAILABLE), city, month);
    if (isCurrent() && !signal.aborted && !get(city, month)) keep(data);
  }

  function stop(): void {
    run?.abort();
    run = undefined;
  }

  /** Reads the cities that are missing. Answers, once all have settled, whether there is anything new to paint. */
  async function warm(month: string): Promise<boolean> {
    const queue = host.state.cities.map(({ code }) => code).filter((city) => !get(city, month));
    if (run || queue.length === 0) return false;
    run = new AbortController();
    const { signal } = run;
    async function work(): Promise<void> {
      for (let city = queue.shift(); city && !signal.aborted; city = queue.shift()) {
        // A city that did not come keeps its placeholder, and is asked for again with the next load.
        await readCity(city, month, signal).catch(() => {});
      }
    }
    await Promise.all(Array.from({ length: READS_AT_ONCE }, work));
    if (signal.aborted) return false;
    run = undefined;
    return true;
  }

  return {
    get,
    warm,
    stop,
    keep,
    drop: (city: string) => void months.delete(city),
    clear: () => months.clear(),
    /**
     * A new visit begins. Its own city is read at once, and shows nothing older until then. Whoever has entered something
     * since, be it a sum or a rate for all cities, has to find it in every figure.
     */
    beginVisit(): void {
      const oldest = Math.max(Date.now() - KEPT_BETWEEN_VISITS_MS, globals.lastLiveEditAt);
      for (const city of [...months.keys()]) {
        if (city === host.city.code() || (readAt.get(city) ?? 0) < oldest) months.delete(city);
      }
    },
  };
}
