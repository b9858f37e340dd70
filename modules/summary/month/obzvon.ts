/*
 * Reads the chosen city's progress for today and for the month, and reduces the reply to plain
 * non-negative figures. The read is built here and handed to the caller, and a finished parse
 * leads to a repaint through the summary.
 */
import type { Reply } from "../../../contracts/reply";
import type { ObzvonPeriod, ObzvonProgress } from "../../../contracts/summary";
import { withQuery } from "../../../lib/net/api";
import { asNumber, asRecord, asText } from "../../../lib/parse";
import { createRead, type Read } from "../../../lib/screen/read";
import type { Summary } from "../context";
import { UNAVAILABLE } from "./model";

function parsePeriod(period: unknown): ObzvonPeriod {
  // A negative figure becomes 0, while nothing caps the top: a `percent` of 120 stays 120.
  const figure = (name: keyof ObzvonPeriod) => Math.max(0, asNumber(asRecord(period)[name]));
  return {
    obzvon: figure("obzvon"),
    revenue: figure("revenue"),
    remaining: figure("remaining"),
    percent: figure("percent"),
  };
}

function parseObzvon({ city, today, month }: Reply): ObzvonProgress {
  return { ok: true, city: asText(city), today: parsePeriod(today), month: parsePeriod(month) };
}

/** Runs beside the month's read. The month never waits for it, and nobody hears of its failure. */
export function createObzvonRead({ host, isCurrentMonth, repaintSoon }: Summary): Read<ObzvonProgress> {
  return createRead(host, {
    // Any month but the current one gives no address, since the request names only a city.
    url: () => (isCurrentMonth() ? withQuery("/api/obzvon-summary", { city: host.city.code() }) : undefined),
    parse: parseObzvon,
    paint: repaintSoon,
    failure: UNAVAILABLE,
  });
}
