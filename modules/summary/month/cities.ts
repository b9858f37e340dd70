import type { Host } from "../../../contracts/host";
import { sleep } from "../../../lib/async";
import { citiesInUse } from "../../../lib/domain/cities-in-use";
import { accepted, exchange, isSavedCopy } from "../../../lib/net/api";
import { lastWriteAt } from "../../../lib/net/own-writes";
import { type Month, parseMonth, UNAVAILABLE } from "./model";
import { MONTH_LIMIT_MS, monthUrl } from "./read";

/** The race waits for all of them. */
const READS_AT_ONCE = 4;
/** Where it does not, they leave the page and the line to the person. */
const REST_MS = 250;
/** A large network's are forty requests, and the race needs no newer ones. */
const FRESH_MS = 5 * 60_000;
/** Those that did not come are asked for again. */
const PAUSE_MS = 60_000;

interface Kept {
  data: Month;
  /** When its request left; 0 for the device's copy, which may be a day old. */
  readAt: number;
  /** Read as the screen's own city, and so the one that a person has most likely changed before they chose another. */
  isOwn?: true;
}

interface CityMonthsOptions {
  /** The cities are compared on screen. Else their months only wait for somebody to choose one, which reads it again anyway. */
  isRacing(): boolean;
  /** What the screen is reading for itself. It goes first. */
  ownReads(): Promise<unknown> | undefined;
}

/** One month of every city that has been read: for the race, and to show a city at once when it is chosen. */
export function createCityMonths(host: Host, { isRacing, ownReads }: CityMonthsOptions) {
  const months = new Map<string, Kept>();
  let run: AbortController | undefined;
  let askedAt = 0;
  let ownAskedAt = 0;

  function get(city: string, month: string): Month | undefined {
    const data = months.get(city)?.data;
    return data?.month === month ? data : undefined;
  }

  function isFresh(city: string): boolean {
    const { readAt = 0, isOwn } = months.get(city) ?? {};
    return readAt > (isRacing() ? Date.now() - FRESH_MS : 0) && !(isOwn && readAt <= lastWriteAt());
  }

  async function readCity(city: string, month: string, signal: AbortSignal): Promise<void> {
    const isCurrent = host.capture();
    const readAt = Date.now();
    const answer = await exchange(host.transport, monthUrl(city, month), { cache: "no-store", signal }, MONTH_LIMIT_MS);
    const data = parseMonth({ ...accepted(answer, UNAVAILABLE), lacksPayouts: true }, city, month);
    if (!isCurrent() || signal.aborted) return;
    if (!isSavedCopy(answer)) months.set(city, { data, readAt });
    else if (!get(city, month)) months.set(city, { data, readAt: 0 });
  }

  function stop(): void {
    run?.abort();
    run = undefined;
  }

  /**
   * Reads the other cities that are missing or no longer fresh. Answers, once all have settled, whether there is anything
   * new to paint.
   */
  async function warm(month: string): Promise<boolean> {
    const others = citiesInUse(host.state.cities).filter(({ code }) => code !== host.city.code());
    const queue = others.map(({ code }) => code).filter((city) => !get(city, month) || !isFresh(city));
    if (run || queue.length === 0) return false;
    run = new AbortController();
    askedAt = Date.now();
    const { signal } = run;
    async function work(): Promise<void> {
      while (queue.length > 0) {
        await ownReads()?.catch(() => {});
        const city = queue.shift();
        if (!city || signal.aborted) return;
        // A city that did not come keeps what it had.
        await readCity(city, month, signal).catch(() => {});
        if (!isRacing()) await sleep(REST_MS);
      }
    }
    await Promise.all(Array.from({ length: isRacing() ? READS_AT_ONCE : 1 }, work));
    if (signal.aborted) return false;
    run = undefined;
    return true;
  }

  /** Whoever has changed something since, be it a sum or a rate for all cities, has to find it in every figure. */
  function dropOutdated(): void {
    for (const [city, { readAt }] of months)
      if (city !== host.city.code() && (!isFresh(city) || readAt <= lastWriteAt())) months.delete(city);
  }

  return {
    get,
    warm,
    stop,
    dropOutdated,
    /** For whoever stays on the screen. */
    mayWarmAgain: () => Date.now() - askedAt > PAUSE_MS,
    /** The screen asks for its own city: only the answer to its newest request is ever kept. */
    willKeep(): void {
      ownAskedAt = Date.now();
    },
    /** The screen has read its own city. */
    keep(data: Month, isSaved: boolean): void {
      // One that is shown ahead of its read has not become newer.
      if (months.get(data.city)?.data === data) return;
      months.set(data.city, { data, readAt: isSaved ? 0 : ownAskedAt, isOwn: true });
    },
    drop: (city: string) => void months.delete(city),
    clear: () => months.clear(),
    /** A new visit begins. Its own city is read at once, and shows nothing older until then. */
    beginVisit(): void {
      months.delete(host.city.code());
      dropOutdated();
    },
  };
}
