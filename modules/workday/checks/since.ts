import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { checkClock } from "../../../lib/domain/checks";
import { addDaysIso, BUSINESS_DAY_START_HOUR, cityWallClockToMs } from "../../../lib/domain/dates";
import { serverNow } from "../../../lib/net/server-clock";

/** Clocks of phones and bots differ a little; further ahead, or older than a shift can be, the age says nothing. */
const EARLIEST_MINUTES = -5;
const LATEST_MINUTES = 20 * 60;

// Every card asks at every keystroke, and a check's moment never changes.
const moments = new Map<string, number>();

function momentOf(clock: string, businessDate: string, zone: string): number {
  const key = `${zone} ${businessDate} ${clock}`;
  const afterMidnight = Number.parseInt(clock, 10) < BUSINESS_DAY_START_HOUR;
  const moment = moments.get(key) ?? cityWallClockToMs(addDaysIso(businessDate, afterMidnight ? 1 : 0), clock, zone);
  moments.set(key, moment);
  return moment;
}

export function minutesSince(
  time: string | null | undefined,
  businessDate: string,
  zone: string,
  now = serverNow(),
): number | null {
  const clock = checkClock(time);
  if (!clock || !businessDate) return null;
  const minutes = Math.floor((now - momentOf(clock, businessDate, zone)) / 60_000);
  return minutes >= EARLIEST_MINUTES && minutes <= LATEST_MINUTES ? Math.max(0, minutes) : null;
}

function toneOf(minutes: number): string {
  if (minutes <= 30) return "fresh";
  return minutes <= 60 ? "warn" : "stale";
}

function badge(tone: string, title: string, text: string): Html {
  return html`<span class="check-since tone-${tone}" title="${title}">${icon("clock")}<span>${text}</span></span>`;
}

/** How long a photographer has sold nothing: the administrator's cue to call. */
export function sinceBadge(time: string | null | undefined, minutes: number | null): Html {
  const clock = checkClock(time);
  if (!clock) return html``;
  if (minutes === null) return badge("plain", "Время последнего чека", clock);
  const age = minutes < 60 ? `${minutes} мин` : `${Math.floor(minutes / 60)} ч ${minutes % 60} м`;
  return badge(toneOf(minutes), `Последний чек в ${clock} · ${age} назад — контроль активности`, `${clock} · ${age}`);
}
