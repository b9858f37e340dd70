// Where a month stands on its way to being closed, and what closing it would fix.

import type { ClosurePreview, MonthClosureStatus, OpenDay } from "../../contracts/director";
import { sumOf } from "../../lib/domain/money";
import { namesIn } from "../arena/duel";
import { tiesOf } from "../arena/records";
import { citiesOfMonths, cityDays, networkCities } from "../director/city-month";
import { directorMonth } from "../director/month";
import { closuresOf } from "../director/records";
import { monthsCarriedInto, partnersIn, snapshotOf } from "../director/settlement";
import { listedExpenses } from "../expenses/records";
import type { Call } from "../ground/call";
import { citiesInUse } from "../ground/rights";
import { utcTime, type World } from "../ground/world";
import { sumsOf } from "../summary/periods";
import { businessDate } from "../workday/days";
import { restOf } from "./rest";

/**
 * A plain string sort is enough because months are written as "YYYY-MM", so text order is also
 * calendar order. `closureStatus` leans on the same fact when it compares months with `>`.
 */
export function closedMonths(world: World): string[] {
  return [...closuresOf(world).keys()].sort();
}

/** Of every city, whatever its currency: the lock holds for them all. */
function openDays(world: World, month: string): OpenDay[] {
  return citiesInUse(world).flatMap((city) =>
    cityDays(city, month).flatMap(({ date, isOpen }) => (isOpen ? { city: city.code, title: city.title, date } : [])),
  );
}

/** What is left of it is carried over, so it would still move what a later closure has filed. An empty month moves nothing. */
function earlierOpen(world: World, month: string): string | undefined {
  // A month counts as having money once a single day in a single city has an exit or a transfer.
  // The transfer is tested against zero and not for being above it, so a negative one counts too.
  const hasMoney = (earlier: string) =>
    citiesOfMonths(world).some((city) =>
      cityDays(city, earlier).some(({ exits, transfer }) => exits > 0 || transfer !== 0),
    );
  // Months that are already closed are passed over before their days are read. The answer is the
  // first match in the order `monthsCarriedInto` gives, or undefined when nothing stands in the
  // way.
  return monthsCarriedInto(world, month).find((earlier) => !closuresOf(world).has(earlier) && hasMoney(earlier));
}

/**
 * Only reports: an open day, a pending expense or a tie is listed here and refuses nothing.
 */
export function closureStatus(world: World, month: string): MonthClosureStatus {
  const closure = closuresOf(world).get(month);
  // For "2026-05", with "2026-04" and "2026-06" closed, this leaves ["2026-06"], and May is then
  // not the last closed month.
  const laterClosed = closedMonths(world).filter((closed) => closed > month);
  const pending = citiesInUse(world)
    .flatMap((city) => listedExpenses(city))
    .filter(({ date, approval }) => approval === "pending" && date.startsWith(month));
  // A duel is listed once at most, under the first of its sides' dates that lies in the month. One
  // with sides on 2026-06-30 and 2026-07-01 would therefore show up in both months, each time with
  // that month's own date.
  const ties = tiesOf(world).flatMap((duel) => {
    const date = duel.sides.map((side) => side.date).find((each) => each.startsWith(month));
    return date ? { names: namesIn(duel), date } : [];
  });
  // `monthEnded` waits for the slowest city: on business date 2026-06-30 "2026-06" is not greater
  // than "2026-06", on 2026-07-01 it is. `rest` puts the carried months before the month itself,
  // and `info` stays undefined while there is no closure.
  return {
    ok: true,
    month,
    closed: closure !== undefined,
    isLastClosed: closure !== undefined && !laterClosed.length,
    monthEnded: world.cities.every((city) => businessDate(city).slice(0, 7) > month),
    laterClosed,
    earlierOpen: earlierOpen(world, month),
    preconditions: { open_days: openDays(world, month), pending_expenses: pending.length, ties },
    rest: [...monthsCarriedInto(world, month), month].flatMap((each) => restOf(world, each)),
    info: closure && {
      closedAt: utcTime(closure.closedAt),
      closedBy: closure.closedBy,
      pdfDocumentId: closure.reportId,
      snapshot: snapshotOf(world, month, closure),
    },
  };
}

/** The board's own figures, so a partner's `rest` with what was carried in is the balance that the board shows. */
export function closurePreview(call: Call, month: string): ClosurePreview {
  const { world } = call;
  const { kpis, settlement, dataFlags } = directorMonth(call, month);
  const { total } = sumsOf(networkCities(world).flatMap((city) => cityDays(city, month)));
  // Accrued salary is the sum of four parts: photographers, trainees, referral bonuses and other
  // bonuses. What is carried in is given twice, by partner out of the settlement and by earlier
  // month out of that month's own rests.
  return {
    oborot: kpis.oborot,
    expenses: { total: total.expense, beside: { advertising: total.adExpense, director: kpis.dirExpense } },
    salary: { accrued: total.photoSalary + total.traineeSalary + total.referralBonus + total.bonus },
    net: kpis.chistaya,
    partners: partnersIn(world, month).map(({ key, label, accrued, paid, rest }) => ({
      key,
      label,
      accrued,
      paid,
      rest,
    })),
    carryover_in: {
      byPartner: Object.fromEntries(Object.entries(settlement).map(([key, { carryover }]) => [key, carryover])),
      months: monthsCarriedInto(world, month).map((earlier) => ({
        month: earlier,
        rest: sumOf(partnersIn(world, earlier), ({ rest }) => rest),
      })),
    },
    dataFlags,
  };
}
