import type { Host } from "../../../contracts/host";
import { accepted, exchange } from "../../../lib/net/api";
import { type Month, parseMonth, UNAVAILABLE } from "./model";
import { MONTH_LIMIT_MS, monthUrl } from "./read";

const READS_AT_ONCE = 4;

/** One month of every city that has been read: for the race, and to show a city at once when it is chosen. */
export function createCityMonths(host: Host) {
  const months = new Map<string, Month>();
  let run: AbortController | undefined;

  function get(city: string, month: string): Month | undefined {
    const known = months.get(city);
    return known?.month === month ? known : undefined;
  }

  async function readCity(city: string, month: string, signal: AbortSignal): Promise<void> {
    const isCurrent = host.capture();
    const answer = await exchange(host.transport, monthUrl(city, month), { cache: "no-store", signal }, MONTH_LIMIT_MS);
    const data = parseMonth(accepted(answer, UNAVAILABLE), city, month);
    if (isCurrent() && !signal.aborted && !get(city, month)) months.set(city, data);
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
    keep: (data: Month) => void months.set(data.city, data),
    drop: (city: string) => void months.delete(city),
    clear: () => months.clear(),
  };
}
