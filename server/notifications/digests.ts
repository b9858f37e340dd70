// What the server tells by itself: the hour's takings, a person's daily digest and the employees' dates.
import type { HourlyCash } from "../../contracts/notifications";
import {
  addDaysIso,
  cityOperationalDateIso,
  cityWallClock,
  cityWallClockToMs,
  dottedDate,
} from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { DAY_MS, HOUR_MS } from "../../lib/durations";
import { DEFAULT_CITY } from "../../lib/settings";
import type { DueWork } from "../ground/due-work";
import { notify } from "../ground/notifications";
import { isManagement, isSignedIn, keepByName, type Right } from "../ground/rights";
import { type Account, type Author, type City, timestamp, type World } from "../ground/world";
import { remindersReply } from "../home/reminders";
import { momentOn, peekDay } from "../workday/days";
import { activeChecks } from "../workday/records";
import { extrasOf, zoneOf } from "./choices";
import { bellOf } from "./feed";

/**
 * Read on each city's own clock, so cities in different time zones fall due at different moments.
 */
const HR_TIME = "10:00";
/**
 * Used twice in tellDatesOf: as the horizon asked of remindersReply and as the day count on which
 * a document is announced. A horizon shorter than that count would leave the early notice without
 * its item.
 */
const DAYS_TO_RENEW_DOCUMENT = 7;

/** It adds up all cities, so only those who see them all may hear of it. */
const seesNetworkCash: Right = (account) => isManagement(account) && account.rights.can_view_all === true;
keepByName(seesNetworkCash);

/**
 * Sums checks from `from` inclusive to `to` exclusive, in cities whose currency is RUB. Checks of
 * 5000 and 2000 in two such cities give 7000, and sums in another currency are never added in.
 */
function roubleCash({ cities }: World, from: number, to: number): number {
  const cashOf = (city: City) => {
    // The day is chosen by the operational date at the start of the hour, which need not be the
    // calendar date.
    const day = peekDay(city, cityOperationalDateIso(city.timezone, new Date(from)));
    const isInHour = (moment: number) => from <= moment && moment < to;
    // The moment of storing goes first. Only a check without one is placed by the time written on
    // it.
    const taken = activeChecks(day).filter(({ storedAt, time }) =>
      isInHour(storedAt ?? momentOn(city, day.date, time)),
    );
    return sumOf(taken, ({ amount }) => amount);
  };
  return sumOf(
    cities.filter(({ currencyCode }) => currencyCode === "RUB"),
    cashOf,
  );
}

function tellHourlyCash(author: Author, recipient: Account, end: number, amount: number): void {
  // Both ends are told on the default city's clock, whatever city the recipient has.
  const [from, to] = [end - HOUR_MS, end].map((moment) => cityWallClock(DEFAULT_CITY.timezone, new Date(moment)));
  // A window that starts at 03:00 on 17 July 2026 gives "2026-07-17T03".
  const bucket = `${from?.date}T${from?.time.slice(0, 2)}`;
  const entityId = `digest:hourly:all:${recipient.id}:${bucket}`;
  const hourlyCash: HourlyCash = {
    version: 1,
    scope: "all",
    currencyCode: "RUB",
    recipientUid: recipient.id,
    entityId,
    bucket,
    amountMinor: amount * 100,
    windowEndUtc: timestamp(end),
  };
  notify(author, {
    kind: "digest",
    template: "digest_hourly",
    values: { from: from?.time ?? "", to: to?.time ?? "", sum: `${amount.toLocaleString("ru-RU")} ₽` },
    city: null,
    route: "home",
    entityId,
    audience: seesNetworkCash,
    to: { id: recipient.id },
    key: entityId,
    hourlyCash,
  });
}

const hourlyCash: DueWork = {
  name: "hourly cash",
  everyMs: 0,
  /** Of several missed hours only the last is still news. */
  run(author, since) {
    const { world } = author;
    // Rounded down to the whole hour: at 04:00:05 the window is 03:00 to 04:00.
    const end = Math.floor(world.now() / HOUR_MS) * HOUR_MS;
    if (end <= since) return;
    const amount = roubleCash(world, end - HOUR_MS, end);
    if (amount <= 0) return;
    for (const account of world.accounts) if (seesNetworkCash(account)) tellHourlyCash(author, account, end, amount);
  },
};

/** The date whose "HH:MM" fell due after `since`; the latest if there were several. */
function dueDate(world: World, zone: string, time: string, since: number): string | undefined {
  // Yesterday is tried as well, for a late time met after midnight: with "23:50", a `since` of
  // 23:45 and now 00:05, today's moment is still ahead and yesterday's matches.
  const today = cityWallClock(zone, new Date(world.now())).date;
  return [today, addDaysIso(today, -1)].find((date) => {
    const moment = cityWallClockToMs(date, time, zone);
    return since < moment && moment <= world.now();
  });
}

function tellOfDay(author: Author, recipient: Account, date: string): void {
  const { world } = author;
  // The bell gives createdAt in UTC without a zone mark. Lacking the "Z", Date.parse would take it
  // for the server's local time.
  const isOfDay = ({ createdAt }: { createdAt: string }) => Date.parse(`${createdAt}Z`) > world.now() - DAY_MS;
  // Taken from the bell, so notices the person switched off or may not see are not counted, and
  // neither are earlier digests.
  const items = bellOf(world, recipient).filter((item) => item.kind !== "digest" && isOfDay(item));
  if (items.length === 0) return;
  // Counts only: the text stays when a city is taken away.
  const urgent = items.filter(({ group, read }) => group === "active" && !read).length;
  const entityId = `digest:daily:${recipient.id}:${date}`;
  // Being asked for, it passes the kind's switches and the digest hold in choices, but "later"
  // still respects quiet hours.
  notify(author, {
    kind: "digest",
    template: "digest_daily",
    values: { count: items.length, urgent },
    city: null,
    route: "home",
    entityId,
    audience: isSignedIn,
    to: { id: recipient.id },
    key: entityId,
    asked: "later",
  });
}

const dailyDigests: DueWork = {
  name: "daily digests",
  everyMs: 0,
  run(author, since) {
    const { world } = author;
    for (const account of world.accounts) {
      const { enabled, time } = extrasOf(world, account).dailyDigest;
      const date = enabled && dueDate(world, zoneOf(world, account), time, since);
      if (date) tellOfDay(author, account, date);
    }
  },
};

function tellDatesOf(author: Author, city: City, today: string): void {
  const about = { kind: "hr", city, route: "team", audience: isManagement };
  for (const { kind, employeeId, fullName: name, daysUntil } of remindersReply(city, DAYS_TO_RENEW_DOCUMENT).items) {
    const entityId = `hr:${kind}:${employeeId}:${today}`;
    const notice = { ...about, entityId, key: entityId };
    if (kind === "birthday" && daysUntil === 0)
      notify(author, { ...notice, template: "hr_birthday", values: { name } });
    // Documents are told of twice, seven days ahead and on the last day; the days between are
    // skipped.
    if (kind !== "doc_expiry" || ![0, DAYS_TO_RENEW_DOCUMENT].includes(daysUntil)) continue;
    const date = dottedDate(addDaysIso(today, daysUntil));
    notify(author, { ...notice, template: "hr_document", values: { name, date } });
  }
}

const employeesDates: DueWork = {
  name: "employees' dates",
  everyMs: 60_000,
  run(author, since) {
    for (const city of author.world.cities) {
      const date = dueDate(author.world, city.timezone, HR_TIME, since);
      // The due date serves only as a signal. Ids and expiry dates are counted from the city's
      // today, even when dueDate answered with yesterday.
      if (date) tellDatesOf(author, city, cityWallClock(city.timezone, new Date(author.world.now())).date);
    }
  },
};

export const digests = [hourlyCash, dailyDigests, employeesDates];
