/*
 * Puts together one account's start page: the day's figures, a checklist, approvals that wait,
 * alerts, rankings and, for some accounts, the split among partners. myDayReply gets the network's
 * day once and hands it, or the cities taken from it, to the helpers, so that the blocks agree on
 * cities and currency. The snapshot adds up money over the counted days only, while exits and the
 * city rows cover all days. The view worked out from the account's rights decides whom the
 * leaderboard compares, whether a scope is named and whether a split can be given.
 */
import type {
  MyDayApprovals,
  MyDayChecklist,
  MyDayLeaderboard,
  MyDayReply,
  MyDaySnapshot,
  MyDaySplit,
  MyDayView,
} from "../../contracts/home";
import { addDaysIso, cityDateIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { expensesThatAre, maySeeApprovals } from "../approvals/queue";
import { networkCities } from "../director/city-month";
import { readsDirectorBoard } from "../director/rights";
import { partnersIn } from "../director/settlement";
import type { Call } from "../ground/call";
import { isManagement, visibleCities } from "../ground/rights";
import type { Account, City } from "../ground/world";
import { interviewsOf, isOpen, leadsOf } from "../hiring/records";
import { uncalledCount } from "../shifts/places";
import { turnoverOn, workOn } from "../summary/periods";
import { alertsOf, unclosedDays } from "./alerts";
import { type CityDay, cityRow, type NetworkDay, networkDayOf, totalsOf } from "./city-day";
import { teamOf } from "./team";
import { takingsBy } from "./usual";

/**
 * Limits only the rows listed; the count and the total beside them still cover every pending
 * expense.
 */
const APPROVALS_LISTED = 5;

/**
 * The right to see everything outweighs the number of cities. An account with one city, or with
 * none, is a city_lead.
 */
function viewOf({ rights, cities }: Account): MyDayView {
  if (rights.can_view_all) return "head_admin";
  return cities.length > 1 ? "regional" : "city_lead";
}

function named({ code, title }: City) {
  return { city: code, title };
}

/** What is marked as sent waits no more. A day that has moved on since has its difference left. */
function leftToShip({ day, money: { transfer } }: CityDay): number {
  // With 12 000 to transfer and 10 000 marked, 2 000 is left. With nothing marked the whole
  // transfer is left, and marking more than is due gives 0, so one city's surplus can't hide what
  // another still owes.
  return Math.max(0, transfer - (day.payments.shipment.markedAmount ?? 0));
}

/**
 * yesterdayByNow takes yesterday's takings only up to the same minute of the day, so that an
 * unfinished day is compared with an equal stretch. Each city steps back from its own date.
 */
function snapshotOf({ days, counted }: NetworkDay): MyDaySnapshot {
  const { revenue, addonSales, plan, percentToPlan, net } = totalsOf(counted);
  return {
    collectedToday: revenue,
    addonSales,
    planToday: plan,
    percentToPlan,
    exitsToday: sumOf(days, ({ exits }) => exits),
    netToday: net,
    yesterdayCollected: sumOf(counted, ({ city, date }) => turnoverOn(city, addDaysIso(date, -1))),
    yesterdayByNow: sumOf(counted, ({ city, date, minute }) => takingsBy(city, addDaysIso(date, -1), minute)),
    toShipTotal: sumOf(counted, leftToShip),
    toShipCities: counted.filter((day) => leftToShip(day) > 0).length,
  };
}

/** Today's and tomorrow's that are still to be held, by the city's own calendar whichever date Home shows. */
function interviewsSoon(city: City): MyDayChecklist["interviewsSoon"] {
  // Worked out for each city, because at one moment two time zones can be on different dates.
  const today = cityDateIso(city.timezone, new Date(city.world.now()));
  const awaited = interviewsOf(city).filter(isOpen);
  // The place in the tuple doubles as the number of days to add, so "today" has to stay first.
  // Within a day the times are compared as text, which follows the clock only while hours have two
  // digits.
  return (["today", "tomorrow"] as const).flatMap((when, daysAhead) =>
    awaited
      .filter(({ scheduledDate }) => scheduledDate === addDaysIso(today, daysAhead))
      .sort((a, b) => a.time.localeCompare(b.time))
      .map(({ name, time }) => ({ ...named(city), name, when, time })),
  );
}

/** The leads' own column «Перезвонить». New ones have their count on the dashboard. */
function callbackCount(city: City): number {
  return leadsOf(city).filter(({ status }) => status === "callback").length;
}

/**
 * Cities with a count of zero are left out, so an empty list means there is nothing to do. Open
 * days get a row each, so one city can appear several times.
 */
function checklistOf(cities: readonly City[]): MyDayChecklist {
  return {
    openDays: cities.flatMap(unclosedDays).map(({ city, date }) => ({
      ...named(city),
      date,
      revenue: turnoverOn(city, date),
      currencyCode: city.currencyCode,
    })),
    leadsCallback: cities.map((city) => ({ ...named(city), count: callbackCount(city) })).filter(({ count }) => count),
    interviewsSoon: cities.flatMap(interviewsSoon),
    shiftsUncalled: cities
      .map((city) => ({ ...named(city), openSlots: uncalledCount(city) }))
      .filter(({ openSlots }) => openSlots),
  };
}

function approvalsOf(account: Account, cities: readonly City[], currencyCode: string): MyDayApprovals {
  // An account without the right to approvals gets an empty list, and so a count and total of 0,
  // not a refusal.
  const pending = maySeeApprovals(account) ? expensesThatAre("pending", cities) : [];
  const items = pending.map(({ city, record: { kind, comment, date, amount } }) => ({
    ...named(city),
    kind,
    comment,
    date,
    amount,
    currencyCode: city.currencyCode,
  }));
  // The count takes in all currencies, the total only the network's. Expenses of 500 and 700 in
  // that currency and one in another give a count of 3 and a total of 1 200. The newest dates come
  // first, and the cut follows the sort, or the latest could be lost.
  return {
    count: items.length,
    total: sumOf(items, (item) => (item.currencyCode === currencyCode ? item.amount : 0)),
    items: items.sort((a, b) => b.date.localeCompare(a.date)).slice(0, APPROVALS_LISTED),
  };
}

/**
 * Sorts the array it is given, so callers must pass one of their own making, as both here do.
 * Equal revenues still get different ranks, in the order in which they came.
 */
function ranked<Row extends { revenue: number }>(rows: Row[]): (Row & { rank: number })[] {
  return rows.sort((a, b) => b.revenue - a.revenue).map((row, place) => ({ ...row, rank: place + 1 }));
}

/** A manager is ranked among those of the same view; the head sees them all. Of the others' cities only sums are told. */
function leaderboardOf({ world, account }: Call, { dateIn, counted, currencyCode }: NetworkDay): MyDayLeaderboard {
  const view = viewOf(account);
  // The head is compared with nobody and sees every manager of the other views, so a head's own
  // myRank is null.
  const isPeer = (other: Account) => (view === "head_admin" ? viewOf(other) !== view : viewOf(other) === view);
  const managers = world.accounts.filter((other) => isManagement(other) && isPeer(other));
  const regionals = ranked(
    managers.flatMap((manager) => {
      // These are the cities visible to the manager being ranked, not to the caller. A city that
      // two managers share counts in full for both, and other currencies are left out because the
      // ranking is by amount.
      const cities = visibleCities(world, manager).filter((city) => city.currencyCode === currencyCode);
      const sums = {
        exits: sumOf(cities, (city) => workOn(city, dateIn(city)).ofShifts.exits),
        revenue: sumOf(cities, (city) => turnoverOn(city, dateIn(city))),
      };
      // isMe compares the objects themselves, so it relies on the call's account being the very
      // entry in world.accounts and not a copy.
      const row = { name: manager.fullName, isMe: manager === account, citiesCount: cities.length, ...sums };
      // A manager with no city in this currency is left out instead of standing last with 0.
      return cities.length ? [row] : [];
    }),
  );
  return {
    cities: ranked(counted.map(({ city, revenue, percentToPlan }) => ({ ...named(city), revenue, percentToPlan }))),
    regionals,
    myRank: regionals.find(({ isMe }) => isMe)?.rank ?? null,
  };
}

function splitOf({ world, account }: Call, month: string): MyDaySplit | null {
  const [counting] = networkCities(world);
  // Needs a city to take the currency from, the head's view and the right to the director's board;
  // if one is lacking, the split is null.
  if (!counting || viewOf(account) !== "head_admin" || !readsDirectorBoard(account)) return null;
  // A partner whose per cent is now 0 but who has something accrued for the month stays in.
  const sharing = partnersIn(world, month).filter(({ pct, accrued }) => pct || accrued);
  const partners = sharing.map(({ key, label, pct, accrued }) => ({ key, label, pct, amount: accrued }));
  return { month, currencyCode: counting.currencyCode, partners };
}

export function myDayReply(call: Call): MyDayReply {
  const network = networkDayOf(call);
  const { date, days, currencyCode } = network;
  const cities = days.map(({ city }) => city);
  const view = viewOf(call.account);
  // The scope is null for the head, who isn't bound to a list of cities. In the city rows toShip
  // is the full transfer and leftToShip what remains of it. The first seven characters of the date
  // are the month, as "2031-05" in "2031-05-14".
  return {
    ok: true,
    date,
    view,
    scope: view === "head_admin" ? null : cities.map(({ code }) => code),
    currencyCode,
    snapshot: snapshotOf(network),
    cities: days.map((day) => ({ ...cityRow(day), toShip: day.money.transfer, leftToShip: leftToShip(day) })),
    checklist: checklistOf(cities),
    approvals: approvalsOf(call.account, cities, currencyCode),
    alerts: alertsOf(days),
    team: teamOf(network),
    leaderboard: leaderboardOf(call, network),
    health: null,
    split: splitOf(call, date.slice(0, 7)),
    splitState: null,
  };
}
