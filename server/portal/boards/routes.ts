import type { PortalStatsFigures, PortalStatsReply } from "../../../contracts/portal-today";
import { type Period, payrollRange } from "../../../lib/domain/calendar";
import { cityDateIso } from "../../../lib/domain/dates";
import { sumOf } from "../../../lib/domain/money";
import { leftToPay, overpaidOf } from "../../../lib/domain/payouts";
import type { Call } from "../../ground/call";
import { readDate, readMonth, readWhole } from "../../ground/fields";
import { read } from "../../ground/route";
import type { City } from "../../ground/world";
import { type PersonFigures, totalOf } from "../../pay/payout";
import { daysInEveryCity, daysOfEmployee, otherCitiesOf, placesBeside } from "../../pay/people";
import { paidOfRow } from "../../payroll/namesakes";
import { payoutsTo } from "../../payroll/records";
import { surplusOfOthers } from "../../payroll/report";
import { bonusesWithin, otherPayOf } from "../own-pay";
import { cabinetRead } from "../photographer";
import { arenaFeed, leaderLive } from "./live";
import { leaderboard } from "./top";

const LONGEST_FEED = 50;

function askedPeriod({ input }: Call): Period {
  return { from: readDate(input.from), to: readDate(input.to) };
}

function statsFigures(figures: PersonFigures): PortalStatsFigures {
  const { exits, revenue, salary, addonSalary, bonus, payout } = figures;
  return { exits, revenue, salary: salary + addonSalary, bonus, ...otherPayOf(figures), payout };
}

export const boardRoutes = [
  read("GET /api/my/stats", {
    ...cabinetRead,
    reply(call, cabinet): PortalStatsReply & { ok: true } {
      const period = askedPeriod(call);
      const days = daysInEveryCity(cabinet, period);
      const bonusesOn = bonusesWithin(cabinet, period);
      const breakdown = days.map((day) => ({ date: day.date, ...statsFigures(day), bonuses: bonusesOn(day) }));
      return { ok: true, totals: statsFigures(totalOf(days)), breakdown };
    },
  }),
  read("GET /api/my/payslip", {
    ...cabinetRead,
    reply({ input }, { city, employee }) {
      const month = readMonth(input.month);
      const cities = [city, ...otherCitiesOf(city, employee.id)];
      // Each city pays what its own payroll says: one that takes off what another has overpaid has done so already.
      const rowOf = (each: City) => ({
        payout: totalOf(daysOfEmployee(each, employee.id, payrollRange(month, "month"))).payout,
        paid: paidOfRow(each, employee, month),
        ...surplusOfOthers(each, employee.fullName, month),
      });
      const rows = cities.map(rowOf);
      // What was earned before a move abroad can't be added up with the rest, and is still owed.
      const abroad = placesBeside(city, employee.id).filter((each) => !cities.includes(each));
      const payout = sumOf(rows, (row) => row.payout);
      const dates = cities
        .filter((_each, place) => rows[place]?.paid)
        .flatMap((each) =>
          payoutsTo(each, employee.fullName, month).flatMap(({ amount, paidAt }) =>
            amount > 0 ? cityDateIso(each.timezone, new Date(paidAt)) : [],
          ),
        );
      return {
        ok: true,
        month,
        gross: { total: payout },
        paidAt: dates.sort().at(-1),
        left: sumOf(rows, (row) => leftToPay(row)),
        owedAbroad: abroad
          .map((each) => ({ city: each.title, currencyCode: each.currencyCode, left: leftToPay(rowOf(each)) }))
          .filter(({ left }) => left > 0),
        overpaid: overpaidOf({
          payout,
          paid: sumOf(rows, ({ paid }) => paid),
          openPay: sumOf(rows, ({ openPay }) => openPay),
        }),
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
    reply: ({ input }, cabinet) => ({
      ok: true,
      items: arenaFeed(cabinet, readWhole(input.limit ?? LONGEST_FEED, "Количество", 1, LONGEST_FEED)),
    }),
  }),
];
