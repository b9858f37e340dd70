// What each owner has earned, been paid and is still owed, month by month.
import type { ClosureSnapshot, DirectorPartner, SettlementEntry } from "../../contracts/director";
import { addMonthsIso, datesOfMonth } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import type { World } from "../ground/world";
import { businessDate } from "../workday/days";
import { cityDays, networkCities } from "./city-month";
import { agreedSharesIn, directorExpensesOf, type MonthClosure, ownersOf, type PayIn, payInsOf } from "./records";
import { firstMonthOfBooks, seedPartners, seedPayIns } from "./seed";
import { sharesOf, splitOf } from "./split";

interface PartnerMonth extends DirectorPartner {
  accrued: number;
  paid: number;
  /** Of this month alone; with what was carried in, it is the balance. */
  rest: number;
}

export function directorExpenseOn(world: World, date: string): number {
  return sumOf(directorExpensesOf(world), (expense) => (expense.date === date && !expense.voided ? expense.amount : 0));
}

function dailyTransfers(world: World, month: string): number[] {
  const cities = networkCities(world).map((city) => cityDays(city, month));
  return datesOfMonth(month).map((_date, place) => sumOf(cities, (days) => days[place]?.transfer ?? 0));
}

const paidIn = (payIns: readonly PayIn[], partner: string, isMeant: (month: string) => boolean) =>
  sumOf(payIns, (payIn) => (payIn.partner === partner && isMeant(payIn.month) && !payIn.voided ? payIn.amount : 0));

export function paidTo(partner: string, month: string, payIns: readonly PayIn[]): number {
  return paidIn(payIns, partner, (each) => each === month);
}

export function paidEver(partner: string, payIns: readonly PayIn[]): number {
  return paidIn(payIns, partner, () => true);
}

/** A month that has been closed is shared as it was agreed then. */
export function sharingOf(world: World, month: string, present = ownersOf(world).partners): DirectorPartner[] {
  return agreedSharesIn(world, month)?.partners ?? present;
}

/**
 * Whoever has joined since has earned nothing in such a month, but may have been paid for it. So may who has left: what
 * they were paid is not there for the others to share.
 */
export function partnersIn(
  world: World,
  month: string,
  present = ownersOf(world).partners,
  payIns = payInsOf(world),
): PartnerMonth[] {
  const agreed = sharingOf(world, month, present);
  const left = (ownersOf(world).former ?? []).filter(({ key }) => paidTo(key, month, payIns));
  const others = new Map([...left, ...present].map((partner) => [partner.key, { ...partner, pct: 0 }]));
  for (const { key } of agreed) others.delete(key);
  const partners = [...agreed, ...others.values()];
  const [split, transfers] = [splitOf(partners), dailyTransfers(world, month)];
  const days = datesOfMonth(month).map((date, place) =>
    sharesOf((transfers[place] ?? 0) - directorExpenseOn(world, date), split),
  );
  return partners.map((partner) => {
    const accrued = sumOf(days, (shares) => shares.get(partner.key) ?? 0);
    const paid = paidTo(partner.key, month, payIns);
    return { ...partner, accrued, paid, rest: accrued - paid };
  });
}

/** The months whose rests are carried into this one, oldest first. */
export function monthsCarriedInto(world: World, month: string): string[] {
  // Nothing can stand in the books much later than today, however far ahead the month that is asked for.
  const dated = [...world.cities.map(businessDate), ...directorExpensesOf(world).map(({ date }) => date)];
  const used = [...dated.map((date) => date.slice(0, 7)), ...payInsOf(world).map((payIn) => payIn.month)];
  const last = used.sort().at(-1) ?? "";
  const months: string[] = [];
  for (let next = firstMonthOfBooks(world); next < month && next <= last; next = addMonthsIso(next, 1))
    months.push(next);
  return months;
}

type Balance = DirectorPartner & SettlementEntry;

/** Of everybody who shares the month, and of whoever has left with a balance. With other shares, what these would make of it. */
export function balancesIn(world: World, month: string, present = ownersOf(world).partners): Balance[] {
  const earlier = monthsCarriedInto(world, month).flatMap((carried) => partnersIn(world, carried, present));
  const carriedTo = (wanted: string) => sumOf(earlier, ({ key, rest }) => (key === wanted ? rest : 0));
  const sharing = partnersIn(world, month, present);
  const left = earlier.filter(({ key }) => carriedTo(key) && !sharing.some((partner) => partner.key === key));
  const others = new Map(left.map((partner) => [partner.key, { ...partner, pct: 0, accrued: 0, paid: 0 }]));
  return [...sharing, ...others.values()].map(({ key, label, pct, accrued, paid }) => {
    const carryover = carriedTo(key);
    const available = accrued + carryover;
    const paidLater = paidIn(payInsOf(world), key, (each) => each > month);
    const totals = { paid, balance: available - paid, paidLater, paidEver: paidEver(key, payInsOf(world)) };
    return { key, label, pct, accrued, carryover, available, ...totals };
  });
}

/** The month as it stands now, for a closure that is being made. */
export function takeSnapshot(world: World, month: string, partners = partnersIn(world, month)): ClosureSnapshot {
  const days = networkCities(world).flatMap((city) => cityDays(city, month));
  return {
    oborot: sumOf(days, ({ sum }) => sum),
    net: sumOf(days, ({ net }) => net),
    partners: partners.map(({ key, label, rest }) => ({ key, label, rest })),
  };
}

/** A seeded closure's is made when first asked for: its month is locked, and shares and pay-ins are the seed's own. */
export function snapshotOf(world: World, month: string, closure: MonthClosure): ClosureSnapshot {
  closure.snapshot ??= takeSnapshot(world, month, partnersIn(world, month, seedPartners(), seedPayIns(world)));
  return closure.snapshot;
}
