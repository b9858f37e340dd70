// Home's day with a place for every figure that the views use. What the server leaves out is nothing, and a row whose
// currency it does not name is in its city's.
import type { CityRecord } from "../../contracts/city";
import type {
  CityStatus,
  CurrencyBucket,
  HomeCity,
  HomeDashboardCity,
  HomeDashboardReply,
  MyDayAlert,
  MyDayReply,
  MyDayTeamRow,
} from "../../contracts/home";
import type { Reply } from "../../contracts/reply";
import { cityFacts } from "../../lib/domain/city";
import {
  asFigure,
  asNumber,
  asNumbers,
  asRecord,
  asRecords,
  asText,
  asTexts,
  isRecord,
  numbersIn,
} from "../../lib/parse";

type Fields = Record<string, unknown>;

/**
 * Typed as unknown so that `includes` takes whatever the server sent, while `satisfies` still has
 * the compiler check each word against `CityStatus`.
 */
const STATUSES: readonly unknown[] = ["ontrack", "behind", "atrisk"] satisfies CityStatus[];

/**
 * Binds the helpers to one reply and the known cities, so that both readers settle currencies and
 * dates alike. The totals take the currency that the reply names, else that of its first city.
 */
function createReader(reply: Fields, known: readonly CityRecord[]) {
  const currencyOf = (city: unknown) => cityFacts(known, asText(city)).currency;
  /** Of the totals. */
  const currencyCode = asText(reply.currencyCode) || currencyOf(asRecords(reply.cities)[0]?.city);

  // The title may stay empty here; only `homeCity` puts the city's code in its place.
  function place(row: Fields) {
    const city = asText(row.city);
    return { city, title: asText(row.title), currencyCode: asText(row.currencyCode) || currencyOf(city) };
  }

  // A row without a date takes the reply's. A status outside the three known ones becomes null
  // instead of passing on as a word that the views have no case for.
  function homeCity(row: Fields): HomeCity {
    const { city, title, currencyCode } = place(row);
    return {
      ...asNumbers(row, ["revenue", "beforeByNow", "plan", "percentToPlan", "exits"]),
      city,
      title: title || city,
      currencyCode,
      date: asText(row.date) || asText(reply.date),
      status: STATUSES.includes(row.status) ? (row.status as CityStatus) : null,
    };
  }

  return { currencyCode, place, homeCity };
}

function bucketsOf(value: unknown): Record<string, CurrencyBucket> {
  // Entries that are not records are dropped, so one broken bucket does not spoil the rest: of a
  // good RUB and a null USD only RUB remains.
  const buckets = Object.entries(asRecord(value)).filter(([, bucket]) => isRecord(bucket));
  return Object.fromEntries(
    buckets.map(([code, bucket]) => {
      const { currencyCode, cities } = asRecord(bucket);
      // The key of the bucket serves as its currency when the bucket names none.
      return [
        code,
        {
          ...asNumbers(bucket, ["revenue", "net"]),
          currencyCode: asText(currencyCode) || code,
          cities: asTexts(cities),
        },
      ];
    }),
  );
}

/**
 * Turns a raw reply into the dashboard's shape without rejecting it: each section is read by
 * itself, and a missing one yields its defaults.
 */
export function readDashboard(reply: Reply, known: readonly CityRecord[]): HomeDashboardReply {
  const { currencyCode, homeCity } = createReader(reply, known);
  // The raw reply is spread first, so the fields read below replace its own. Whatever is not
  // listed passes through unchecked, and the cast only asserts its type; a view that starts to use
  // such a field needs it read here. For `dayExists` and `dayClosed` anything but a boolean
  // becomes undefined, which keeps "not told" apart from false.
  return {
    ...(reply as unknown as HomeDashboardReply),
    currencyCode,
    totals: asNumbers(reply.totals, ["revenue", "plan", "percentToPlan", "net", "citiesAtRisk"]),
    attention: {
      ...asNumbers(reply.attention, ["pendingApprovals", "openShifts", "newLeads"]),
      citiesAtRisk: asTexts(asRecord(reply.attention).citiesAtRisk),
    },
    cities: asRecords(reply.cities).map((row) => ({
      ...homeCity(row),
      ...asNumbers(row, ["shiftsOpen", "netToday", "pendingApprovals", "newLeads"]),
      dayExists: typeof row.dayExists === "boolean" ? row.dayExists : undefined,
      dayClosed: typeof row.dayClosed === "boolean" ? row.dayClosed : undefined,
      fin: isRecord(row.fin) ? (numbersIn(row.fin) as unknown as HomeDashboardCity["fin"]) : undefined,
    })),
    currencies: asTexts(reply.currencies),
    currencyBuckets: bucketsOf(reply.currencyBuckets),
    mixedCurrency: reply.mixedCurrency === true,
  };
}

/**
 * Only the exact word "bad" raises the level; an unknown or missing one counts as a warning.
 */
function readAlert(alert: Fields): MyDayAlert {
  return {
    kind: asText(alert.kind),
    level: alert.level === "bad" ? "bad" : "warn",
    city: asText(alert.city),
    title: asText(alert.title),
    text: asText(alert.text),
    headline: asText(alert.headline),
    reason: asText(alert.reason),
    value: asNumber(alert.value),
    dates: asTexts(alert.dates),
  };
}

/**
 * Shares the currency and city rules with `readDashboard`, then fills the nested sections, so that
 * views can go through their lists without asking whether they exist.
 */
export function readMyDay(reply: Reply, known: readonly CityRecord[]): MyDayReply {
  const { currencyCode, place, homeCity } = createReader(reply, known);
  // The sections are made records up front, so a missing one reads as empty fields below.
  const [snapshot, team, checklist] = [asRecord(reply.snapshot), asRecord(reply.team), asRecord(reply.checklist)];
  // `split` alone is kept raw: its absence has a meaning and must end as null, not as a split of
  // zeros.
  const [approvals, leaderboard, split] = [asRecord(reply.approvals), asRecord(reply.leaderboard), reply.split];
  // Serves the ranked, top and lagging lists. Either spelling of the level code is accepted, but
  // the second is used only when the first is null or missing, not when it is an empty string. An
  // empty employee id becomes null.
  const people = (list: unknown): MyDayTeamRow[] =>
    asRecords(list).map((row) => ({
      ...asNumbers(row, ["avatarVersion", "revenue", "exits", "avgPerExit"]),
      ...place(row),
      employee: asText(row.employee),
      employee_id: asText(row.employee_id) || null,
      levelCode: asText(row.levelCode ?? row.level_code),
    }));
  // As in `readDashboard`, the fields read here replace the raw ones. Some defaults say more than
  // zero. A regional without a rank, or with rank 0, takes its place in the list, so the third
  // gets 3, and a missing count of cities falls back to the length of the named list. The reader's
  // own rank of 0 becomes null. An interview is today's unless it says "tomorrow". A split that
  // names no currency takes that of the totals.
  return {
    ...(reply as unknown as MyDayReply),
    currencyCode,
    snapshot: {
      ...asNumbers(snapshot, ["planToday", "percentToPlan", "addonSales", "yesterdayCollected", "yesterdayByNow"]),
      ...asNumbers(snapshot, ["toShipTotal", "toShipCities"]),
      // Without these the board says that the day is not known.
      collectedToday: asNumber(snapshot.collectedToday, Number.NaN),
      netToday: asNumber(snapshot.netToday, Number.NaN),
      exitsToday: asNumber(snapshot.exitsToday, Number.NaN),
    },
    cities: asRecords(reply.cities).map((row) => ({
      ...homeCity(row),
      toShip: asFigure(row.toShip),
      leftToShip: asFigure(row.leftToShip) ?? undefined,
    })),
    alerts: asRecords(reply.alerts).map(readAlert),
    team: {
      onShiftToday: asNumber(team.onShiftToday),
      ranked: people(team.ranked),
      top: people(team.top),
      lagging: people(team.lagging),
    },
    checklist: {
      openDays: asRecords(checklist.openDays).map((row) => ({
        ...place(row),
        date: asText(row.date),
        revenue: asNumber(row.revenue),
      })),
      leadsCallback: asRecords(checklist.leadsCallback).map((row) => ({ ...place(row), count: asNumber(row.count) })),
      interviewsSoon: asRecords(checklist.interviewsSoon).map((row) => ({
        ...place(row),
        name: asText(row.name),
        when: row.when === "tomorrow" ? "tomorrow" : "today",
        time: asText(row.time),
      })),
      shiftsUncalled: asRecords(checklist.shiftsUncalled).map((row) => ({
        ...place(row),
        openSlots: asNumber(row.openSlots),
      })),
    },
    approvals: {
      ...asNumbers(approvals, ["count", "total"]),
      items: asRecords(approvals.items).map((row) => ({
        ...place(row),
        kind: asText(row.kind),
        comment: asText(row.comment),
        date: asText(row.date),
        amount: asNumber(row.amount),
      })),
    },
    leaderboard: {
      cities: asRecords(leaderboard.cities).map((row) => ({
        ...place(row),
        ...asNumbers(row, ["rank", "revenue", "percentToPlan"]),
      })),
      regionals: asRecords(leaderboard.regionals).map((row, index) => ({
        ...asNumbers(row, ["exits", "revenue"]),
        rank: asNumber(row.rank) || index + 1,
        name: asText(row.name),
        isMe: row.isMe === true,
        citiesCount: asNumber(row.citiesCount, asTexts(row.cities).length),
      })),
      myRank: asNumber(leaderboard.myRank) || null,
    },
    split: isRecord(split)
      ? {
          month: asText(split.month),
          currencyCode: asText(split.currencyCode) || currencyCode,
          partners: asRecords(split.partners).map((partner) => ({
            ...asNumbers(partner, ["amount", "pct"]),
            key: asText(partner.key),
            label: asText(partner.label),
          })),
        }
      : null,
  };
}
