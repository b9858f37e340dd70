/*
 * Answers a photographer's reads of their pay and of the boards: figures for a period, a payslip
 * for a month, the leaderboards and the feed of finished shifts. Handlers take the period, month
 * or limit from the query, read the person and city from the cabinet, and put together what the
 * pay, payroll and board modules compute. They keep no state between calls.
 */
import type { PortalStatsFigures, PortalStatsReply } from "../../../contracts/portal-today";
import { addMonthsIso, type Period, payrollRange } from "../../../lib/domain/calendar";
import { sumOf } from "../../../lib/domain/money";
import type { Call } from "../../ground/call";
import { readDate, readMonth, readWhole } from "../../ground/fields";
import { read } from "../../ground/route";
import { type PersonFigures, totalOf } from "../../pay/payout";
import { daysInEveryCity, otherCitiesOf, placesBeside } from "../../pay/people";
import { leftIn, openDatesOf, settlementOf } from "../../payroll/own";
import { bonusesWithin, otherPayOf } from "../own-pay";
import { cabinetRead } from "../photographer";
import { arenaFeed, leaderLive } from "./live";
import { leaderboard } from "./top";

const LONGEST_FEED = 50;

function askedPeriod({ input }: Call): Period {
  return { from: readDate(input.from), to: readDate(input.to) };
}

/**
 * The month is taken from the start date, and both ends must match one of its payroll ranges
 * exactly. A period that is a day longer or shorter is not paid as one and gets no settlement.
 */
function isPaidAsOne({ from, to }: Period): boolean {
  const periods = ["1", "2", "3", "month"].map((part) => payrollRange(from.slice(0, 7), part));
  return periods.some((period) => period.from === from && period.to === to);
}

/**
 * Salary from add-on sales is folded into `salary`: 3000 and 200 are shown as 3200. Totals and
 * daily rows both pass through here, so they are put together in the same way.
 */
function statsFigures(figures: PersonFigures): PortalStatsFigures {
  const { exits, revenue, salary, addonSalary, bonus, payout } = figures;
  return { exits, revenue, salary: salary + addonSalary, bonus, ...otherPayOf(figures), payout };
}

export const boardRoutes = [
  read("GET /api/my/stats", {
    ...cabinetRead,
    reply(call, cabinet): PortalStatsReply & { ok: true } {
      const period = askedPeriod(call);
      // The totals are summed from the same days that are listed in the breakdown, so the two
      // can't come from different data.
      const days = daysInEveryCity(cabinet, period);
      const bonusesOn = bonusesWithin(cabinet, period);
      const breakdown = days.map((day) => ({ date: day.date, ...statsFigures(day), bonuses: bonusesOn(day) }));
      return {
        ok: true,
        totals: statsFigures(totalOf(days)),
        breakdown,
        openDates: openDatesOf(cabinet.city, cabinet.employee, period),
        ...(isPaidAsOne(period) && { settlement: settlementOf(cabinet.city, cabinet.employee, period) }),
      };
    },
  }),
  read("GET /api/my/payslip", {
    ...cabinetRead,
    reply({ input }, cabinet) {
      const { city, employee } = cabinet;
      const month = readMonth(input.month);
      // The previous month is needed for `before`, what is still left from it.
      const [period, last] = [payrollRange(month, "month"), payrollRange(addMonthsIso(month, -1), "month")];
      const cities = [city, ...otherCitiesOf(city, employee.id)];
      // What was earned before a move abroad can't be added up with the rest, and is still owed.
      const abroad = placesBeside(city, employee.id).filter((each) => !cities.includes(each));
      // `gross` covers the asked month alone, while `before.left` adds up the previous month over
      // all the cities in `cities`. Places abroad count both months together and are dropped when
      // nothing is owed there.
      return {
        ok: true,
        month,
        gross: { total: totalOf(daysInEveryCity(cabinet, period)).payout },
        ...settlementOf(city, employee, period),
        openDates: openDatesOf(city, employee, period),
        // The last days of a month are paid in the next one.
        before: {
          month: last.from.slice(0, 7),
          left: sumOf(cities, (each) => leftIn(each, employee, last)),
          openDates: openDatesOf(city, employee, last),
        },
        owedAbroad: abroad
          .map((each) => ({
            city: each.title,
            currencyCode: each.currencyCode,
            left: sumOf([last, period], (part) => leftIn(each, employee, part)),
          }))
          .filter(({ left }) => left > 0),
      };
    },
  }),
  read("GET /api/my/leaderboard", {
    ...cabinetRead,
    reply: (call, cabinet) => ({ ok: true, ...askedPeriod(call), ...leaderboard(cabinet, askedPeriod(call)) }),
  }),
  read("GET /api/my/leaderboard-live", {
    ...cabinetRead,
    reply: (_call, cabinet) => ({ ok: true, ...leaderLive(cabinet) }),
  }),
  read("GET /api/my/arena", {
    ...cabinetRead,
    // Without a limit the feed has 50 items, which is also the upper bound handed to `readWhole`.
    reply: ({ input }, cabinet) => ({
      ok: true,
      items: arenaFeed(cabinet, readWhole(input.limit ?? LONGEST_FEED, "Количество", 1, LONGEST_FEED)),
    }),
  }),
];
